// How many cards stand beside each other on a page, and how wide each of them is.
import { useEffect, useLayoutEffect, useState } from 'react'

export function useCards(page: HTMLElement | null): { columns: number; cardWidth: number } {
  const [width, setWidth] = useState(1000)
  useLayoutEffect(() => {
    if (!page) return
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(page)
      setWidth(page.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight) || 1000)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(page)
    return () => observer.disconnect()
  }, [page])
  const columns = width < 620 ? 2 : width < 940 ? 3 : 4
  return { columns, cardWidth: Math.floor((width - (columns - 1) * 12) / columns) }
}

/** True for the moment in which the first things come in one after the other; what scrolling brings is simply there. */
export function useFresh(): boolean {
  const [fresh, setFresh] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setFresh(false), 800)
    return () => clearTimeout(timer)
  }, [])
  return fresh
}
