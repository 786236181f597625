// New text for a page from a description. It is shown first, and comes below what stands there.
import { createElement } from 'react'
import { markdownToNodes } from '../../../../shared/markdown/markdownToPage.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { bodyWithTree, emptyTree, treeOfBody } from '../../lib/richText/body.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { storedWidget } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'

const GONE = 'This page is no longer on the desk. Copy the result to keep it.'

async function append(widgetId: string, markdown: string): Promise<string | null> {
  const content = (await storedWidget(widgetId))?.content
  if (content === undefined) return GONE
  const tree = treeOfBody(content)
  if (content.trim() && !tree) return 'This page cannot be written to from here. Copy the result to keep it.'
  const old = (tree?.content ?? []).filter((node, _, all) => all.length > 1 || node.type !== 'paragraph' || !!node.content?.length)
  const next = { ...(tree ?? emptyTree()), content: [...old, ...markdownToNodes(markdown)] }
  const write = (to: string) => useWidgetStore.getState().update(widgetId, { content: to }, { record: false })
  await write(JSON.stringify(bodyWithTree(parseJson(content), next)))
  const drafted = (await storedWidget(widgetId))?.content ?? ''
  const exchange = async (from: string, to: string) => {
    if ((await storedWidget(widgetId))?.content === from) return write(to)
    showNotice({ text: 'The page has been changed since, so what you wrote stays.', icon: 'info' }, 8000)
  }
  recordUndo({ label: 'Draft with AI', undo: () => exchange(drafted, content), redo: () => exchange(content, drafted) })
  return null
}

export async function draftPage(widgetId: string): Promise<void> {
  const services = assistant()
  if (!services) return showNotice({ text: 'The assistant is not ready yet.', icon: 'info' }, 8000)
  const { Prose } = await import('../../assistant/index.ts')
  services.transform({
    text: '',
    label: 'Draft with AI',
    instruction: '',
    awaitsInput: true,
    takesSources: true,
    async make(prompt, sources) {
      const answer = await api.ai.suggestPageContent(prompt, sources)
      if (answer.ok) return answer.markdown
      throw new Error(answer.error)
    },
    show: (markdown) => createElement(Prose, { markdown }),
    apply: (markdown) => append(widgetId, markdown),
  })
}
