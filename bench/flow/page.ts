// The same cards on the canvas of a comparable package, for the figures beside ours.
import { ReactFlow } from '@xyflow/react'
import { createElement, type FunctionComponent } from 'react'
import { createRoot, type Root } from 'react-dom/client'

interface CardData {
  title: string
  text: string
}
const Card: FunctionComponent<{ data: CardData }> = ({ data }) =>
  createElement(
    'div',
    { className: 'flow-card' },
    createElement('header', null, createElement('i', null), createElement('span', null, data.title)),
    createElement('div', null, createElement('p', null, data.text)),
  )
const nodeTypes = { card: Card }

let root: Root | undefined
let place: HTMLElement | undefined

/** Resolves with the milliseconds until the cards are on the screen. `together`: so many are selected and move as one. */
export function show(cards: { x: number; y: number; title: string; text: string }[], together = 0): Promise<number> {
  const start = performance.now()
  place = document.createElement('div')
  place.style.cssText = 'position: fixed; inset: 40px 8px 64px 260px; z-index: 10000; background: var(--canvas)'
  document.body.append(place)
  root = createRoot(place)
  const nodes = cards.map(({ x, y, title, text }, index) => ({
    id: String(index),
    type: 'card',
    position: { x, y },
    width: 300,
    height: 240,
    selected: index < together,
    data: { title, text },
  }))
  root.render(
    createElement(ReactFlow, {
      defaultNodes: nodes,
      nodeTypes,
      onlyRenderVisibleElements: true,
      panOnScroll: true,
      minZoom: 0.25,
      proOptions: { hideAttribution: true },
    }),
  )
  return new Promise((done) => {
    const look = () => {
      const card = place?.querySelector<HTMLElement>('.flow-card')
      if (card && getComputedStyle(card).visibility === 'visible') requestAnimationFrame(() => done(performance.now() - start))
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
}

export function hide() {
  root?.unmount()
  place?.remove()
}
