// A change of the whole look comes out of the place that was pressed, as a widening circle of the accent.

let pointer = { x: innerWidth / 2, y: innerHeight / 2 }
addEventListener('pointerdown', ({ clientX: x, clientY: y }) => (pointer = { x, y }), { capture: true, passive: true })

const ease = 'cubic-bezier(0.22, 1, 0.36, 1)'

function cover(style: Partial<CSSStyleDeclaration>): HTMLElement {
  const element = document.createElement('div')
  element.setAttribute('aria-hidden', 'true')
  // Window pixels, whatever the zoom of the interface.
  Object.assign(element.style, { position: 'fixed', pointerEvents: 'none', opacity: '0', zIndex: 'var(--layer-celebration)' }, style)
  element.style.setProperty('zoom', 'calc(1 / var(--zv-zoom, 1))')
  document.body.append(element)
  return element
}

export function revealWithRipple(change: () => void): void {
  if (typeof document === 'undefined' || matchMedia('(prefers-reduced-motion: reduce)').matches) {
    change()
    return
  }
  const { x, y } = pointer
  const size = 2.4 * Math.hypot(Math.max(x, innerWidth - x), Math.max(y, innerHeight - y))
  const dim = cover({ inset: '0', background: 'rgb(128 128 128)', transition: 'opacity 240ms cubic-bezier(0.32, 0.72, 0, 1)' })
  const circle = cover({
    left: `${x}px`,
    top: `${y}px`,
    width: `${size}px`,
    height: `${size}px`,
    borderRadius: '50%',
    transform: 'translate(-50%, -50%) scale(0)',
    background: 'radial-gradient(circle closest-side, rgb(var(--accent) / 0.45), rgb(var(--accent) / 0.2) 40%, rgb(var(--accent) / 0) 70%)',
    transition: `transform 720ms ${ease}, opacity 720ms ${ease}`,
  })
  requestAnimationFrame(() => {
    circle.style.transform = 'translate(-50%, -50%) scale(1)'
    circle.style.opacity = '1'
    dim.style.opacity = '0.25'
  })
  setTimeout(change, 180)
  setTimeout(() => {
    dim.style.transition = `opacity 480ms ${ease}`
    dim.style.opacity = '0'
    circle.style.opacity = '0'
  }, 320)
  setTimeout(() => {
    dim.remove()
    circle.remove()
  }, 1100)
}
