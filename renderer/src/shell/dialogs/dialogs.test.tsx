import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { UpdateState } from '../../../../bridge/families/update.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { colourOfPerson, initialsOf } from '../../lib/kit/Avatar.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useRelatedDesksStore } from '../../lib/stores/relatedDesks.ts'
import { useSyncStatusStore } from '../../lib/stores/syncStatus.ts'
import { SyncStatusCard } from '../footer/SyncStatusCard.tsx'
import { countRecentChanges, formatSyncAge } from '../footer/syncWords.ts'
import RelatedDesksDialog from './RelatedDesksDialog.tsx'
import { UpdateStatus } from './UpdateStatus.tsx'

afterEach(cleanup)

test('one desk is related at a time, and a desk without a title comes first', async () => {
  const waiting: ((ids: string[]) => void)[] = []
  const core = answerCalls({ nodes: { listRelated: () => [], relate: () => new Promise<string[]>((done) => void waiting.push(done)) } })
  const desks = ['Own', 'Zoo', ''].map((title, index) => ({ id: `d${index}`, kind: 'task', title }))
  useNodeStore.setState({ nodes: desks as never })
  useRelatedDesksStore.getState().show('d0')
  await act(async () => void render(<RelatedDesksDialog />))
  const [first, second] = screen.getAllByRole('checkbox') as [HTMLInputElement, HTMLInputElement]
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual(['Untitled desk', 'Zoo'])
  await act(async () => void [first, second].forEach((box) => void fireEvent.click(box)))
  expect(core.argsOf('nodes:relate')).toEqual([['d0', 'd2']])
  await act(async () => waiting[0]?.(['d2']))
  expect([first.checked, second.checked, second.disabled]).toEqual([true, false, false])
})

test.each<[UpdateState, string]>([
  [{ kind: 'idle' }, ''],
  [{ kind: 'checking' }, 'Checking…'],
  [{ kind: 'available', version: '5.0.0' }, 'Update available · v5.0.0'],
  [{ kind: 'downloading', percent: 41.6 }, 'Downloading · 42%'],
  [{ kind: 'ready', version: '5.0.0' }, 'Install v5.0.0'],
  [{ kind: 'error', message: `no\n  way ${'x'.repeat(100)}` }, `Update failed: no way ${'x'.repeat(57)}…retry·download manually`],
])('an update that is %o shows “%s”', async (state, text) => {
  const core = answerCalls({ update: { getState: () => ({ kind: 'idle' }) } })
  const { container } = render(<UpdateStatus />)
  await act(async () => core.tell('update:state', state))
  const icons = /\p{Private_Use}/gu
  expect(container.textContent?.replace(icons, '')).toBe(text)
})

test('a workspace that stays on this computer is not called synced because an organisation is', () => {
  act(() => useSyncStatusStore.setState({ state: 'ok', isPersonalApart: true }))
  render(<SyncStatusCard />)
  const shown = () => screen.getByTestId('sync-indicator').querySelector('b')?.textContent
  const said = ['personal', 'crew'].map((activeOrgId) => {
    act(() => useOrgStore.setState({ activeOrgId }))
    return shown()
  })
  expect(said).toEqual(['Saved locally', 'Synced'])
})

test('people keep their colour and letters everywhere', () => {
  expect(['Ada Lind', 'maya', '', 'Élan Ö. Vital'].map(initialsOf)).toEqual(['AL', 'MA', '?', 'ÉÖ'])
  // The hash of this text is the smallest 32-bit number.
  expect(colourOfPerson('polygenelubricants')).toBe('#6366f1')
})

test('ages and minutes', () => {
  const now = 1_000_000_000
  expect([4900, 59_000, 5_400_000, 86_400_000 * 3].map((ago) => formatSyncAge(now - ago, now))).toEqual([
    'just now',
    '59s ago',
    '2h ago',
    '3d ago',
  ])
  expect(formatSyncAge(0, now)).toBe('—')
  expect(countRecentChanges([now, now - 599_000, now - 600_000, now - 601_000], now)).toEqual([2, 0, 0, 0, 0, 0, 0, 0, 0, 1])
})
