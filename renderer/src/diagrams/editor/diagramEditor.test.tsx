import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { DiagramEditor } from './DiagramEditor.tsx'

afterEach(cleanup)

test('keys pressed while nothing has the focus are those of the canvas', () => {
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  render(<DiagramEditor documentId="d" title="Tea" body={{ nodes: [node], edges: [] }} onChange={() => undefined} />)
  ;(document.activeElement as HTMLElement).blur()
  expect(fireEvent.keyDown(document.body, { key: 'a', ctrlKey: true })).toBe(false)
  expect(screen.getByText('1 shape selected')).toBeTruthy()
})
