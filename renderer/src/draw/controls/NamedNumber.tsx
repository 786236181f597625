// A number of the strip with its one-letter name before it.
import type { ComponentProps } from 'react'
import { BarNumberInput } from '../../editorKit/index.ts'
import styles from './controls.module.css'

export function NamedNumber({ name, ...field }: ComponentProps<typeof BarNumberInput> & { name: string }) {
  return (
    <span className={styles.named}>
      <span aria-hidden="true">{name}</span>
      <BarNumberInput {...field} />
    </span>
  )
}
