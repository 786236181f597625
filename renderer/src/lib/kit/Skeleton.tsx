// Grey bones in the shape of what comes. They stand still, and show only when loading takes longer than a moment.
import { join } from './join.ts'
import styles from './Skeleton.module.css'

export const Bone = ({ width, height }: { width?: number | string; height?: number }) => (
  <span className={styles.bone} style={{ width, height }} />
)

const widths = ['40%', '100%', '85%', '92%', '64%', '78%']

export function Skeleton({ lines = 3, className }: { lines?: number; className?: string }) {
  return (
    <div role="status" aria-label="Loading" data-waking className={join(styles.skeleton, className)}>
      {Array.from({ length: lines }, (_, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the bones are all alike
        <Bone key={line} width={widths[line % widths.length]} />
      ))}
    </div>
  )
}
