import { useEffect, useRef } from 'react'

/** The timer that closes what opened under the pointer. A desk that is left is only hidden, and would come back with it still open. */
export function useClosing(setOpen: (isOpen: false) => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(
    () => () => {
      clearTimeout(timer.current)
      setOpen(false)
    },
    [setOpen],
  )
  return timer
}
