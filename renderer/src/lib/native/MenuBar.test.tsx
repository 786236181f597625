import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import MenuBar from './MenuBar.tsx'

test('the Alt key opens the menu alone, but not as a part of a drag', () => {
  render(<MenuBar />)
  const { body } = document
  const alt = { key: 'Alt' }
  const isShown = () => screen.queryByRole('menubar') !== null
  fireEvent.pointerDown(body)
  fireEvent.keyDown(body, alt)
  fireEvent.pointerUp(body)
  fireEvent.keyUp(body, alt)
  expect(isShown()).toBe(false)
  fireEvent.pointerDown(body)
  fireEvent.keyDown(body, alt)
  fireEvent.keyUp(body, alt)
  fireEvent.pointerUp(body)
  expect(isShown()).toBe(false)
  fireEvent.keyDown(body, alt)
  fireEvent.keyUp(body, alt)
  expect(isShown()).toBe(true)
})
