// Where the live web pages of the desk stand, in the layer that pans and zooms, so that they move with their widgets.
import { useLayoutEffect, useRef } from 'react'
import { setDeskWebLayer } from '../../lib/guests/deskLayer.ts'

export function WebLayer({ z }: { z: number }) {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    setDeskWebLayer(element.current)
    return () => setDeskWebLayer(null)
  }, [])
  return <div ref={element} data-web-layer style={{ position: 'absolute', inset: 0, zIndex: z, pointerEvents: 'none' }} />
}
