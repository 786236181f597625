// What leaves a list takes the keyboard along. It goes on with the same button of the next one.
import { type RefObject, useLayoutEffect } from 'react'

/** `kindOf` names that button, by what has had the focus. */
export function useKeysForNext(row: RefObject<HTMLElement | null>, kindOf: (at: Element) => string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked only when the row goes
  useLayoutEffect(() => {
    const own = row.current
    return () => {
      const at = document.activeElement
      if (!at || !own?.contains(at)) return
      const all = [...(own.closest('[data-widget-body]') ?? document).querySelectorAll<HTMLElement>(kindOf(at))]
      const place = all.findIndex((button) => own.contains(button))
      const next = all[place + 1] ?? all[place - 1]
      setTimeout(() => document.activeElement === document.body && next?.focus())
    }
  }, [])
}
