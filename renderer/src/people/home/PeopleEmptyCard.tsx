import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import styles from './home.module.css'

interface Props {
  title: string
  body: string
  action?: { label: string; onClick: () => void }
}
export const PeopleEmptyCard = ({ title, body, action }: Props) => (
  <section className={styles.empty}>
    <EmptyState icon="groups" title={title} action={action && <Button onClick={action.onClick}>{action.label}</Button>}>
      {body}
    </EmptyState>
  </section>
)
