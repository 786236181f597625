// Stands in for a screen whose file is not there yet, and is gone as soon as it is.
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import styles from './NotBuiltYet.module.css'
import { placeNameOf } from './placeNames.ts'

export function NotBuiltYet({ view }: { view: View }) {
  const back = useViewStore((state) => (state.past.length ? state.back : null))
  const { label, icon } = placeNameOf(view)
  return (
    <div className={styles.place}>
      <EmptyState icon={icon} title={`${label} is not ready yet`} action={back && <Button onClick={back}>Go back</Button>}>
        It comes with one of the next versions. Everything you have made is safe.
      </EmptyState>
    </div>
  )
}
