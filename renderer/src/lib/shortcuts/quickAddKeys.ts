// The single letters that add a widget to the desk, as the user has them.
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { WidgetKindCode } from '../widgetKinds.ts'

const KEY = 'zv.quickAddKeys'

interface QuickAddKeysStore {
  /** By widget kind; an empty text means that the kind has no key. */
  overrides: Readonly<Record<string, string>>
  setKey(kind: string, key: string): void
  reset(): void
}

function load(): Record<string, string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '{}')
    if (typeof stored !== 'object' || stored === null) return {}
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, string] => typeof entry[1] === 'string' && /^[A-Z]?$/.test(entry[1])),
    )
  } catch {
    return {}
  }
}

function save(overrides: Readonly<Record<string, string>>) {
  try {
    localStorage.setItem(KEY, JSON.stringify(overrides))
  } catch {
    // They hold until the window closes.
  }
}

export const useQuickAddKeys = createWindowStore<QuickAddKeysStore>((set, get) => ({
  overrides: load(),
  setKey(kind, key) {
    const letter = key.toUpperCase()
    const overrides = { ...get().overrides, [kind]: letter }
    // One letter adds one kind: the one that had it loses it.
    const others = new Set([...Object.keys(WidgetKindCode), ...Object.keys(overrides)])
    others.delete(kind)
    for (const other of letter ? others : []) if (quickAddKeyOf(other, overrides) === letter) overrides[other] = ''
    set({ overrides })
    save(overrides)
  },
  reset() {
    set({ overrides: {} })
    save({})
  },
}))

/** The letter of a kind, or an empty text. */
export const quickAddKeyOf = (kind: string, overrides = useQuickAddKeys.getState().overrides): string =>
  overrides[kind] ?? WidgetKindCode[kind] ?? ''

/** The kind that a pressed letter adds. Of two kinds with one letter, the one the user gave it to. */
export function quickAddKindFor(letter: string, overrides = useQuickAddKeys.getState().overrides): string | null {
  const key = letter.toUpperCase()
  if (!/^[A-Z]$/.test(key)) return null
  const chosen = Object.keys(overrides).find((kind) => overrides[kind] === key)
  return chosen ?? Object.keys(WidgetKindCode).find((kind) => quickAddKeyOf(kind, overrides) === key) ?? null
}
