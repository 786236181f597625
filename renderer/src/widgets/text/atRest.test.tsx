import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../../lib/widgetFrame/WidgetBody.tsx'

afterEach(cleanup)

const text = (words: string, ...marks: string[]) => ({ type: 'text', text: words, marks: marks.map((type) => ({ type })) })
const block = (type: string, ...content: unknown[]) => ({ type, content })
const page = JSON.stringify(
  block(
    'doc',
    { ...block('heading', text('Plan')), attrs: { level: 2 } },
    block('paragraph', text('Doors at '), text('eleven', 'bold'), text('.\n')),
    block('paragraph'),
    block('bulletList', block('listItem', block('paragraph', text('Tea'))), block('listItem', block('paragraph', text('Clay')))),
    block('blockquote', block('paragraph', text('Quiet.'))),
  ),
)

/** What decides about the lines: elements in their order, without their names for styles and tools. */
const linesOf = (root: Element): string =>
  [...root.querySelectorAll('[contenteditable] *, [class*=text] > *, [class*=text] > * *')]
    .map(({ tagName, childNodes }) => tagName + [...childNodes].flatMap((node) => (node.nodeType === 3 ? node.textContent : [])).join('|'))
    .join('\n')

test.each([
  ['page', page],
  ['markdown', '## Plan\n\nDoors at **eleven**.\n\n- Tea\n- Clay\n\n> Quiet.'],
])('a %s that is whole at rest has the same lines when it comes alive', async (kind, content) => {
  answerCalls({ localAi: { getStatus: () => new Promise(() => {}) } })
  const widget = { id: 'w', taskId: 'd', kind, title: '', content, createdAt: 0 } as Widget
  useWidgetStore.setState({ deskId: 'd', widgets: [widget] })
  expect(bodyOfKind(kind)?.isWholeAtRest?.(widget)).toBe(true)
  await bodyOfKind(kind)?.load()
  const show = (atRest: boolean) => (
    <PresentationContext value={{ surface: 'desk', display: 'object', editable: true }}>
      <WidgetBody widget={widget} atRest={atRest} />
    </PresentationContext>
  )
  const { container, rerender } = render(show(true))
  const atRest = linesOf(container)
  rerender(show(false))
  expect(container.querySelector('[contenteditable]')).not.toBeNull()
  expect(atRest).toContain('Quiet.')
  expect(linesOf(container)).toBe(atRest)
})
