// What somebody changes about a record in a dialog, until it is saved or called off. It is there again after one went elsewhere, or after
// a crash.
import { useCallback, useLayoutEffect, useState } from 'react'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import { useKeptWords } from './keptWords.ts'

interface Begun<Fields> {
  now: Partial<Fields>
  /** What stood in the same fields. */
  was: Partial<Fields>
}

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

function changedIn<Fields extends object>(edits: Fields, stored: Fields): Partial<Fields> {
  const changed = Object.entries(edits).filter(([field, value]) => !isSame(value, stored[field as keyof Fields]))
  return Object.fromEntries(changed) as Partial<Fields>
}

/** Of a name or a day that was changed elsewhere since, the newer one holds. In `text` both stand together. */
function takeUp<Fields extends object>(stored: Fields, { now, was }: Begun<Fields>, text?: keyof Fields): Fields {
  const held = Object.entries(now).flatMap(([name, value]) => {
    const field = name as keyof Fields
    if (isSame(was[field], stored[field])) return [[name, value]]
    return field === text ? [[name, mergeTexts(String(was[field] ?? ''), String(value), String(stored[field]))]] : []
  })
  return { ...stored, ...Object.fromEntries(held) }
}

/**
 * `stored` is read once: what another device changes while the dialog is open is no edit of the user's. Null as the name keeps nothing.
 */
export function useBegunEdits<Fields extends object>(name: string | null, stored: () => Fields, text?: keyof Fields) {
  const [original] = useState(stored)
  const [begun, keep, forget] = useKeptWords<Begun<Fields>>(name, { now: {}, was: {} })
  const [edits, setEdits] = useState(() => takeUp(original, begun, text))
  // At once: who closes the dialog with the next key loses the last letter otherwise.
  useLayoutEffect(() => keep({ now: changedIn(edits, original), was: changedIn(original, edits) }), [keep, edits, original])
  const set = useCallback((part: Partial<Fields>) => setEdits((before) => ({ ...before, ...part })), [])
  return { original, edits, set, isChanged: !isSame(edits, original), forget }
}
