import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import { parseWireConfig } from '../../lib/agentContent.ts'
import { useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import AgentWidget from './AgentWidget.tsx'
import { copyAgentWithProfile } from './copyAgent.ts'

const widget = (id: string, kind: string, content = ''): Widget =>
  ({ id, taskId: 'desk', kind, title: id, content, x: 0, y: 0, width: 300, height: 200, archived: false }) as Widget
const wire = (source: string, target: string, more = {}) =>
  ({
    id: `${source}>${target}`,
    sourceWidgetId: source,
    targetWidgetId: target,
    taskId: 'desk',
    type: 'context',
    verb: '',
    enabled: true,
    ...more,
  }) as WidgetLink

let core: FakeCore
beforeEach(async () => {
  core = answerCalls({
    snapshots: { create: () => null as never },
    widgets: {
      get: (id) => widgetById(id) ?? null,
      update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }),
      create: (draft) => ({ ...widget('copy', 'agent'), ...draft }) as Widget,
    },
    widgetLinks: {
      listByTask: () => [wire('Notes', 'a'), wire('a', 'Plan', { type: 'transform', verb: 'Shorten' })],
      create: (source, target, _desk, type) => wire(source, target, { type: type ?? 'context' }),
      update: (id, patch) => ({ ...useWidgetLinkStore.getState().links.find((link) => link.id === id), ...patch }) as WidgetLink,
    },
  })
  useWidgetStore.setState({ deskId: 'desk', widgets: [widget('Notes', 'note'), widget('Plan', 'page'), widget('a', 'agent')] })
  await useWidgetLinkStore.getState().loadForTask('desk')
})
afterEach(cleanup)

const Shown = () => {
  const agent = useWidgetStore(({ widgets }) => widgets.find(({ id }) => id === 'a'))
  return agent ? <AgentWidget widget={agent} /> : null
}
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })

test('an agent is told what to do, runs, can be stopped, and says what went wrong', async () => {
  let answer = (_: object) => {}
  core.answer({
    agents: {
      run: () => new Promise((done) => (answer = done as typeof answer)),
      stop: () => answer({ ok: false, error: '', stopped: true }),
    },
  })
  render(<Shown />)
  expect(screen.getByTestId('agent-flow').textContent).toBe('Reads NotesWrites into Plan')
  type('Instruction', 'Sum up')
  await press('Run')
  expect(screen.getByRole('status').textContent).toBe('Working…')
  await press('Stop')
  expect(core.argsOf('agents:stop')).toEqual([['a']])
  await press('Run')
  await act(async () => answer({ ok: false, error: 'No key is there.' }))
  expect(screen.getByRole('alert').textContent).toBe('No key is there.')
  await press('Run')
  await act(async () => answer({ ok: true, output: '# Tea' }))
  expect(screen.getByRole('heading', { name: 'Tea' })).toBeTruthy()
  expect(core.argsOf('agents:run')[0]?.slice(0, 3)).toEqual(['a', 'desk', 'Sum up'])
})

test('a drafted profile is saved and worked by', async () => {
  const drafts = [{ ok: false, error: 'Ask again.' } as const, { ok: true, name: 'Clerk', blurb: '', systemPrompt: 'You file.' } as const]
  core.answer({ agents: { designProfile: () => drafts.shift() as (typeof drafts)[0] } })
  render(<Shown />)
  await press('Generalist')
  await press('New profile…')
  await press('Save profile')
  expect(screen.getByRole('alert').textContent).toBe('A name and a description of how it works are required.')
  type('Describe what you need this agent to be great at', 'filing')
  await press('Draft with AI')
  expect(screen.getByRole('alert').textContent).toBe('Ask again.')
  await press('Draft with AI')
  await press('Save profile')
  expect(useAgentProfileStore.getState().custom).toMatchObject([{ name: 'Clerk', blurb: 'Custom profile', icon: 'smart_toy' }])
  expect(screen.getByRole('button', { name: 'Clerk' })).toBeTruthy()
})

test('a copy with another profile has the same wires and no past', async () => {
  const content = JSON.stringify({ instruction: 'Sum up', trigger: 'onChange', lastOutput: 'Old', destinationWidgetId: 'Plan' })
  useWidgetStore.setState({ widgets: [widget('a', 'agent', content)] })
  await copyAgentWithProfile(widget('a', 'agent'), 'bi-critic')
  const copy = widgetById('copy') as Widget
  expect([copy.x, parseWireConfig(copy.content)]).toMatchObject([
    340,
    { instruction: 'Sum up', trigger: 'onChange', lastOutput: '', destinationWidgetId: 'Plan', profileId: 'bi-critic' },
  ])
  expect(useWidgetLinkStore.getState().links.slice(2)).toMatchObject([
    { sourceWidgetId: 'Notes', targetWidgetId: 'copy' },
    { sourceWidgetId: 'copy', targetWidgetId: 'Plan', type: 'transform', verb: 'Shorten' },
  ])
})
