import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import LocalAppWidget from './LocalAppWidget.tsx'

const reader = {
  id: 'app',
  title: 'Reader',
  kind: 'local',
  appPath: '/usr/bin/reader',
  bundleId: null,
  iconPngBase64: null,
} as ConnectedApp
const widget = { id: 'w', kind: 'local-app-launcher', title: '', content: '', sourceAppId: 'app' } as Widget
let isRunning: () => boolean
let launch: () => { ok: true } | { ok: false; error: string }

beforeEach(() => {
  vi.useFakeTimers()
  isRunning = () => false
  launch = () => ({ ok: false, error: 'The program could not be started.' })
  answerCalls({ localApp: { isRunning: () => isRunning(), launch: () => launch() }, connectedApps: { touch: () => reader } })
  useConnectedAppStore.setState({ apps: [reader], loaded: true })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

test('a program is started, and its state is followed', async () => {
  render(<LocalAppWidget widget={widget} />)
  await pass(0)
  const tile = screen.getByRole('button', { name: /Reader/ })
  expect(tile.textContent).toContain('click to launch')
  await act(async () => void fireEvent.click(tile))
  expect(screen.getByRole('alert').textContent).toBe('The program could not be started.')
  launch = () => ({ ok: true })
  await act(async () => void fireEvent.click(tile))
  expect(screen.queryByRole('alert')).toBeNull()

  isRunning = () => true
  await pass(4000)
  expect(screen.queryByTitle('Running')).not.toBeNull()
  expect(tile.textContent).toContain('click to focus')
  isRunning = () => {
    throw new Error('no answer')
  }
  await pass(4000)
  expect(screen.queryByTitle('Running')).toBeNull()
})

test('a program that left the connected apps is told at once', () => {
  render(<LocalAppWidget widget={widget} />)
  act(() => useConnectedAppStore.setState({ apps: [] }))
  expect([screen.queryByText(/Linked app was removed\./) !== null, screen.queryByText('App · broken link') !== null]).toEqual([true, true])
})
