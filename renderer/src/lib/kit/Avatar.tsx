// A person: their picture, or their initial on a disc of their colour.
import type { CSSProperties } from 'react'
import styles from './Avatar.module.css'
import { join } from './join.ts'

const colours = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444']

/** The same person has the same colour everywhere. */
export function colourOfPerson(key: string): string {
  let sum = 0
  for (const character of key) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) >>> 0
  return colours[sum % colours.length] ?? '#6366f1'
}

export interface AvatarProps {
  name: string
  colour?: string
  picture?: string
  small?: boolean
  /** False where the name stands beside it. */
  named?: boolean
}

export function Avatar({ name, colour = colourOfPerson(name), picture, small, named = true }: AvatarProps) {
  const naming = named ? { role: 'img', 'aria-label': name, 'data-tip': name } : { 'aria-hidden': true }
  return (
    <span {...naming} className={join('tinted', styles.avatar, small && styles.small)} style={{ '--tint': colour } as CSSProperties}>
      {picture ? <img src={picture} alt="" /> : (name.trim()[0] ?? '?').toUpperCase()}
    </span>
  )
}
