import { expect, test } from 'vitest'
import type { TapBoardAction } from '../records/tapBoard.ts'
import { shortSummary, summary } from './actions.ts'
import { copyButton, dropLostPages, EMPTY_DECK, parseDeckConfig, putButton, type TapBoardButton, type TapBoardConfig } from './deck.ts'
import { importTapBoardContent, sanitizeDeckConfig } from './importDeck.ts'
import { readProposals, summariseActivity } from './proposals.ts'
import { shortcutConflicts } from './shortcuts.ts'

const button = (id: string, action: TapBoardAction, label = id): TapBoardButton => ({
  id,
  kind: 'action',
  label,
  style: { icon: 'star', color: '#8b5cf6' },
  action,
})
const deckOf = (...buttons: TapBoardButton[]): TapBoardConfig => ({ pages: { root: { buttons: { ...buttons } } } })
const press = (key: string, ...modifiers: ('cmd' | 'shift' | 'option')[]) => ({ type: 'key-combo' as const, key, modifiers })

test('a stored deck keeps what this version does not know, and takes nothing that is no button', () => {
  const newer = { ...button('n', { type: 'delay', ms: 1 }), action: { type: 'lights', scene: 3 }, more: 1 }
  const stored = `{"pages":{"root":{"note":"x","buttons":{"0":${JSON.stringify(newer)},"1":null,"__proto__":{},"30":{},"2":{"kind":"folder","pageId":"toString"}}}},"v":2}`
  expect(parseDeckConfig(stored)).toEqual({ v: 2, pages: { root: { note: 'x', buttons: { 0: newer } } } })
  expect([parseDeckConfig('{'), parseDeckConfig('[]')]).toEqual([null, null])
})

test('boards of others come without commands, files and odd addresses, and show their keys first', () => {
  const deck = deckOf(
    button('shell', { type: 'run-shell', command: 'rm -r ~' }, ''),
    button('path', { type: 'open-app', target: '/tmp/x' }),
    button('app', { type: 'open-app', target: 'Music' }),
    button('chain', {
      type: 'multi-step',
      steps: [press(' ', 'cmd'), { type: 'run-shell', command: 'x' }, { type: 'type-text', text: 'terminal' }],
    }),
    button('file', { type: 'open-url', url: 'file:///etc' }),
  )
  const { config, strippedCount } = sanitizeDeckConfig(deck)
  const nothing = { type: 'delay', ms: 0 }
  expect(strippedCount).toBe(4)
  expect(Object.values(config.pages.root?.buttons ?? {})).toMatchObject([
    { label: 'Removed for safety', action: nothing },
    { label: 'path', action: nothing },
    { action: { target: 'Music' } },
    { unseen: true, action: { steps: [press(' ', 'cmd'), { type: 'type-text', text: 'terminal' }] } },
    { action: nothing },
  ])
  const whole = importTapBoardContent(JSON.stringify({ scope: 'universal', taskDeck: deck }))
  expect([whole.includes('universal'), whole.includes('run-shell'), importTapBoardContent('run')]).toEqual([false, false, ''])
})

test.each([
  [press('q', 'cmd'), 'Quit application', undefined],
  [press('C', 'cmd'), 'Copy', undefined],
  [press('k', 'cmd'), undefined, undefined],
  [press('Escape', 'option', 'cmd'), 'Force Quit', undefined],
  [{ type: 'multi-step', steps: [press('c', 'cmd'), press('q', 'cmd'), press('9', 'cmd')] }, 'Quit application', 'Nine'],
  [{ type: 'open-url', url: '' }, undefined, undefined],
] as const)('%j collides with %s and %s', (action, system, other) => {
  const deck = deckOf(button('self', press('k', 'cmd')), button('9', { type: 'multi-step', steps: [press('9', 'cmd')] }, 'Nine'))
  const { reserved, duplicate } = shortcutConflicts(action as TapBoardAction, deck, 'self')
  expect(reserved?.message.startsWith(system ?? '?') ?? null).toBe(system ? true : null)
  expect(duplicate && 'collidesWithLabel' in duplicate ? duplicate.collidesWithLabel : undefined).toBe(other)
})

test('a copied folder has pages of its own, and pages that nobody can open go', () => {
  const folder: TapBoardButton = { id: 'f', kind: 'folder', label: '', pageId: 'in', style: { icon: '', color: '' } }
  const deck = { pages: { ...deckOf(folder).pages, in: deckOf(button('a', press('a'))).pages.root ?? { buttons: {} } } }
  const copy = copyButton(deck, folder)
  const own = copy.button.kind === 'folder' ? copy.button.pageId : ''
  expect(copy.pages[own]?.buttons[0]).toMatchObject({ label: 'a', action: press('a') })
  expect([own === 'in', copy.pages[own]?.buttons[0]?.id === 'a']).toEqual([false, false])
  expect(dropLostPages(putButton(deck, 'root', 0, null))).toEqual(EMPTY_DECK)
})

test('proposals are read out of whatever stands around them, without commands', () => {
  const play = { kind: 'button', label: 'Play ] or pause everything', action: { type: 'media-key', key: 'play-pause' }, color: 'red' }
  const shell = { ...play, action: { type: 'run-shell', command: 'x' } }
  const folder = { kind: 'folder', label: 'All', children: Array.from({ length: 40 }, () => play) }
  const read = readProposals(
    `Here: \`\`\`json\n${JSON.stringify([play, shell, { kind: 'folder', children: [shell] }, folder])} Enjoy [it]!`,
  )
  expect(read).toMatchObject([
    { label: 'Play ] or pause ever', icon: 'auto_awesome', color: '#8b5cf6' },
    { kind: 'folder', icon: 'folder' },
  ])
  expect(read[1]?.kind === 'folder' && read[1].children.length).toBe(30)
  expect(readProposals(JSON.stringify(play))).toHaveLength(1)
  expect(() => readProposals('[{"a":1}')).toThrow('Unbalanced JSON.')
  expect(() => readProposals(' ')).toThrow('Empty response from model.')
})

test('little activity is not asked about', () => {
  const switches = (count: number, ts = 10 ** 12) => Array.from({ length: count }, (_, at) => ({ app: at % 3 ? 'Mail' : 'Music', ts }))
  const presses = [{ label: 'Till', kind: 'open-url' }]
  expect(summariseActivity({ switches: [...switches(3), ...switches(20, 5)], presses }, 10 ** 12)).toBeNull()
  expect(summariseActivity({ switches: switches(9), presses }, 10 ** 12)?.split('\n')).toMatchObject(
    ['Top apps (last 7 days): Mail: 6x, Music: 3x', /→/, 'Recent TapBoard button presses: Till (open-url)'].map((line) =>
      typeof line === 'string' ? line : expect.stringMatching(line),
    ),
  )
})

test('long texts are cut in summaries', () => {
  const typed = (text: string): TapBoardAction => ({ type: 'type-text', text })
  const long = typed('a'.repeat(35))
  expect([summary(long), shortSummary(long), summary(typed('hi')), shortSummary(typed('hi'))]).toEqual([
    `type "${'a'.repeat(30)}…"`,
    `type "${'a'.repeat(20)}…"`,
    'type "hi"',
    'type "hi…"',
  ])
})
