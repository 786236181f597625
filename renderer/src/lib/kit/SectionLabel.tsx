// Small capitals over a group: areas of the sidebar and small captions, nothing else.
import type { ReactNode } from 'react'
import { join } from './join.ts'
import styles from './SectionLabel.module.css'

export const SectionLabel = ({ children, className }: { children: ReactNode; className?: string }) => (
  <h2 className={join(styles.label, className)}>{children}</h2>
)
