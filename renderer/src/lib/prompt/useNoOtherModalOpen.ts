// Lets something that wants to interrupt the user wait until no dialog is open.
import { useEffect, useState } from 'react'

/** True when no dialog but the owner's has been open for the given time. The owner marks its own with `data-interruption-owner`. */
export function useNoOtherModalOpen(owner: string, delay = 500): boolean {
  const [free, setFree] = useState(false)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const check = () => {
      clearTimeout(timer)
      const open = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')]
      // The mark may stand on the dialog, around it or in it.
      const isOwn = (dialog: HTMLElement) =>
        (dialog.closest('[data-interruption-owner]') ?? dialog.querySelector('[data-interruption-owner]'))?.getAttribute(
          'data-interruption-owner',
        ) === owner
      if (open.every(isOwn)) timer = setTimeout(() => setFree(true), delay)
      else setFree(false)
    }
    const concerns = (node: Node) =>
      node instanceof HTMLElement && (node.matches('[aria-modal]') || node.querySelector('[aria-modal]') !== null)
    const observer = new MutationObserver((changes) => {
      const relevant = changes.some(
        (change) => change.type === 'attributes' || [...change.addedNodes, ...change.removedNodes].some(concerns),
      )
      if (relevant) check()
    })
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, attributeFilter: ['aria-modal'] })
    check()
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [owner, delay])
  return free
}
