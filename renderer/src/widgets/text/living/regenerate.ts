// Has the assistant write a widget's text anew from what lies on its desk.
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'

interface Work {
  busy: boolean
  /** Why the last text could not be written. */
  error: string
}
const idle: Work = { busy: false, error: '' }
const useWorks = createWindowStore<{ works: Readonly<Record<string, Work>> }>(() => ({ works: {} }))
const workOf = (id: string) => useWorks.getState().works[id] ?? idle
const setWork = (id: string, work: Work) => useWorks.setState(({ works }) => ({ works: { ...works, [id]: work } }))

export const useLivingWork = (id: string): Work => useWorks(({ works }) => works[id] ?? idle)
/** Another text or another brief has taken the place of what is being written. */
export const dropAnswer = (id: string) => setWork(id, idle)

const PAGE = { failed: 'Regeneration failed', skipped: 'No source material on the canvas yet.' }
const DOC = {
  failed: 'Could not generate.',
  skipped: 'Add notes, files, or other work widgets to this desk first, then regenerate.',
}

export async function regenerate({ id, kind }: Pick<Widget, 'id' | 'kind'>): Promise<void> {
  if (workOf(id).busy) return
  const own = { busy: true, error: '' }
  setWork(id, own)
  const words = kind === 'page' ? PAGE : DOC
  const answer = await api.livingPage.regenerate(id).catch(() => null)
  if (workOf(id) !== own) return
  let error = ''
  if (!answer?.ok) error = answer?.error || words.failed
  else if (answer.skip) error = answer.reason || words.skipped
  else if (widgetById(id)?.livingQuery !== null) {
    const { content, generatedAt } = answer
    await useWidgetStore
      .getState()
      .update(id, { content, livingGeneratedAt: generatedAt })
      .catch(() => {
        error = words.failed
      })
  }
  if (workOf(id) === own) setWork(id, { busy: false, error })
}
