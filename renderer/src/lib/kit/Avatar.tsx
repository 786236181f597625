// A person: their picture, or their initial on a disc of their colour.
import type { CSSProperties } from 'react'
import styles from './Avatar.module.css'
import { join } from './join.ts'

const colours = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444']

/** The same person has the same colour everywhere, also on other devices: the arithmetic is that of signed 32-bit numbers. */
export function colourOfPerson(handle: string): string {
  let hash = 0
  for (let index = 0; index < handle.length; index++) hash = (Math.imul(hash, 31) + handle.charCodeAt(index)) | 0
  return colours[Math.abs(hash) % colours.length] ?? '#6366f1'
}

/** The first letters of two words, else the first two characters. */
export function initialsOf(name: string): string {
  const [first = '', second] = name.trim().split(/\s+/)
  const letters = second ? [first, second].map((word) => [...word][0]) : [...first].slice(0, 2)
  return letters.join('').toUpperCase() || '?'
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
      {picture ? <img src={picture} alt="" /> : small ? [...initialsOf(name)][0] : initialsOf(name)}
    </span>
  )
}
