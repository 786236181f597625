// The look of a plain table. Figures get the class `figures`; editable and very long tables have components of their own.
import type { ComponentProps } from 'react'
import { join } from './join.ts'
import styles from './Table.module.css'

export const Table = ({ className, ...rest }: ComponentProps<'table'>) => <table className={join(styles.table, className)} {...rest} />
export const figures = styles.figures
