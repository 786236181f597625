// What somebody new can set up at once: a room with a ready desk, and a key for the assistant.
import { api } from '../lib/api/index.ts'
import { applyDeskTemplate } from '../lib/deskTemplates/deskTemplates.ts'
import { STARTER_TEMPLATES } from '../lib/deskTemplates/starters.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export type KeyState = { phase: 'idle' | 'saving' | 'testing' } | { phase: 'ok'; model: string } | { phase: 'failed'; error: string }

export const useWelcome = createWindowStore<{ isOpen: boolean; isBusy: boolean; error: string; key: KeyState }>(() => ({
  isOpen: false,
  isBusy: false,
  error: '',
  key: { phase: 'idle' },
}))
const setKey = (key: KeyState) => useWelcome.setState({ key })

export async function saveAndTestAnthropicKey(typed: string): Promise<void> {
  const key = typed.trim()
  if (!key) return
  setKey({ phase: 'saving' })
  const saved = await api.settings.saveAnthropicKey(key).catch(() => ({ ok: false as const, error: '' }))
  if (!saved.ok) return setKey({ phase: 'failed', error: saved.error || 'Could not save that key.' })
  setKey({ phase: 'testing' })
  const tested = await api.settings.testAnthropicKey().catch(() => ({ ok: false as const, error: '' }))
  setKey(
    tested.ok
      ? { phase: 'ok', model: tested.model }
      : { phase: 'failed', error: tested.error || 'That key was saved but a test call failed.' },
  )
}

export async function createStarterWorkspace(templateId: string): Promise<void> {
  if (useWelcome.getState().isBusy) return
  useWelcome.setState({ isBusy: true, error: '' })
  try {
    const template = STARTER_TEMPLATES.find(({ id }) => id === templateId)
    if (!template) throw new Error(`no template ${templateId}`)
    const { create, refresh, setActive } = useNodeStore.getState()
    const room = await create({ kind: 'folder', parentId: null, title: template.name })
    const desk = await create({ kind: 'task', parentId: room.id, title: `Start here — ${template.name}` })
    await applyDeskTemplate(template, desk.id)
    await refresh()
    useWelcome.setState({ isOpen: false })
    setActive(desk.id)
    useViewStore.getState().goTask(desk.id)
  } catch (error) {
    console.error('[welcome] the starter workspace was not made:', error)
    useWelcome.setState({ error: 'Could not create the starter workspace. Try again, or start blank.' })
  } finally {
    useWelcome.setState({ isBusy: false })
  }
}
