// What leaves a list takes the keyboard along. It goes on with the same button of the next one.
import { type RefObject, useLayoutEffect } from 'react'

/**
 * `kindOf` names that button, by what has had the focus. `itself` finds the row where it has only gone to another group: whoever is in a
 * field of it stays there.
 */
export function useKeysForNext(row: RefObject<HTMLElement | null>, kindOf: (at: Element) => string, itself?: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked only when the row goes
  useLayoutEffect(() => {
    const own = row.current
    return () => {
      const at = document.activeElement
      if (!at || !own?.contains(at)) return
      const list = own.closest('[data-widget-body]') ?? document
      const all = [...list.querySelectorAll<HTMLElement>(kindOf(at))]
      const place = all.findIndex((button) => own.contains(button))
      const next = all[place + 1] ?? all[place - 1]
      const field = all.includes(at as HTMLElement) ? -1 : [...own.querySelectorAll(at.localName)].indexOf(at)
      setTimeout(() => {
        if (document.activeElement !== document.body) return
        const anew = itself ? list.querySelector(itself)?.querySelectorAll<HTMLElement>(at.localName)[field] : undefined
        ;(anew ?? next)?.focus()
      })
    }
  }, [])
}
