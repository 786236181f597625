// The rows that lead to the pages of the office home.
import { Row } from '../../lib/kit/Row.tsx'
import styles from './OfficeHome.module.css'

interface LinkProps {
  icon: string
  label: string
  current?: boolean
  onClick: () => void
}

export const OfficeNavLink = (props: LinkProps) => <Row {...props} />

export const OfficeNavCountLink = ({ count, ...props }: LinkProps & { count: number }) => (
  <Row {...props} end={count > 0 ? <span className={styles.count}>{count}</span> : undefined} />
)
