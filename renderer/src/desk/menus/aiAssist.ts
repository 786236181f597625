// The assistant's work on the text of a widget: rewriting, translating, a prompt of one's own.
import { AI_DIRECT_ACTIONS, AI_LANGUAGES, AI_MENU_LABELS, AI_TONES, resolveTextAction } from '../../../../shared/aiTextActions.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { type DeskAction, type MenuContext, widgetOf } from './actions.ts'
import { textForAssistant } from './widgetText.ts'

export { resolveTextAction as resolveAiMenuAction } from '../../../../shared/aiTextActions.ts'

/** Null when there is no text to work on, or nobody who would. */
export function buildAiAssistMenu(context: MenuContext): DeskAction | null {
  const widget = widgetOf(context)
  const services = assistant()
  if (!widget || !services) return null
  const text = context.selection?.text ?? textForAssistant(widget)
  if (!text.trim()) return null
  const run = (id: string) => () => {
    const action = resolveTextAction(id)
    if (action) services.transform({ ...action, text, widgetId: widget.id, widgetKind: widget.kind, wholeContent: !context.selection })
  }
  const row = (id: string, path: string, label: string, more: Partial<DeskAction> = {}): DeskAction => ({
    id: `core/ai/${path}`,
    label,
    onSelect: run(id),
    ...more,
  })
  const choices = (kind: 'tone' | 'translate', names: readonly string[], custom: string, customLabel: string) => [
    ...names.map((name) => row(`${kind}:${name}`, `${kind}/${name.toLowerCase()}`, name)),
    row(custom, `${kind}/custom`, customLabel, { separatorBefore: true }),
  ]
  const { aiAssist, changeTone, translate, customTone, customLanguage, customPrompt } = AI_MENU_LABELS
  return {
    id: 'core/ai-assist',
    group: 'ombrix',
    priority: 30,
    label: aiAssist,
    icon: 'auto_awesome',
    children: [
      ...AI_DIRECT_ACTIONS.map(({ id, label }) => row(id, id, label)),
      {
        id: 'core/ai/tone',
        separatorBefore: true,
        label: changeTone,
        icon: 'campaign',
        children: choices('tone', AI_TONES, 'custom-tone', customTone),
      },
      {
        id: 'core/ai/translate',
        label: translate,
        icon: 'translate',
        children: choices('translate', AI_LANGUAGES, 'custom-language', customLanguage),
      },
      row('custom', 'custom', customPrompt, { icon: 'auto_awesome', separatorBefore: true }),
    ],
  }
}
