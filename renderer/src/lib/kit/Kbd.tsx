// A key as the platform writes it: "Ctrl K".
import type { ReactNode } from 'react'
import styles from './Kbd.module.css'
import { spacedKeys } from './keyNames.ts'

export const Kbd = ({ children }: { children: ReactNode }) => <kbd className={styles.key}>{spacedKeys(children)}</kbd>
