// A key as the platform writes it: "Ctrl K".
import type { ReactNode } from 'react'
import styles from './Kbd.module.css'

export const Kbd = ({ children }: { children: ReactNode }) => <kbd className={styles.key}>{children}</kbd>
