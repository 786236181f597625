// The ways to format text, for the bar above it and for the menu behind "/".
import type { ChainedCommands, Editor } from '@tiptap/core'
import { api } from '../../../lib/api/index.ts'
import { askForText } from '../../../lib/prompt/prompts.ts'
import { leaveWord } from '../../../lib/richText/besideWords.ts'

export interface FormatCommand {
  label: string
  icon: string
  /** What can be typed instead. */
  hint?: string
  keys?: string
  isActive?: (editor: Editor) => boolean
  run: (chain: ChainedCommands) => ChainedCommands
}

const mod = api.platform === 'darwin' ? '⌘' : 'Ctrl+'
const active =
  (name: string, attributes?: Record<string, unknown>) =>
  (editor: Editor): boolean =>
    editor.isActive(name, attributes)

const heading = (level: 1 | 2 | 3): FormatCommand => ({
  label: `Heading ${level}`,
  icon: 'title',
  hint: '#'.repeat(level),
  isActive: active('heading', { level }),
  run: (chain) => chain.toggleHeading({ level }),
})
const BULLETS: FormatCommand = {
  label: 'Bullet list',
  icon: 'format_list_bulleted',
  hint: '-',
  isActive: active('bulletList'),
  run: (chain) => chain.toggleBulletList(),
}
const NUMBERS: FormatCommand = {
  label: 'Numbered list',
  icon: 'format_list_numbered',
  hint: '1.',
  isActive: active('orderedList'),
  run: (chain) => chain.toggleOrderedList(),
}
const TASKS: FormatCommand = {
  label: 'Task list',
  icon: 'check_box',
  hint: '[ ]',
  isActive: active('taskList'),
  run: (chain) => chain.toggleTaskList(),
}
const QUOTE: FormatCommand = {
  label: 'Quote',
  icon: 'format_quote',
  hint: '>',
  isActive: active('blockquote'),
  run: (chain) => chain.toggleBlockquote(),
}
const CODE: FormatCommand = {
  label: 'Code block',
  icon: 'data_object',
  hint: '```',
  isActive: active('codeBlock'),
  run: (chain) => chain.toggleCodeBlock(),
}
const RULE: FormatCommand = {
  label: 'Divider',
  icon: 'horizontal_rule',
  hint: '---',
  run: (chain) => chain.command(leaveWord).setHorizontalRule(),
}

export const SLASH_COMMANDS: readonly FormatCommand[] = [heading(1), heading(2), heading(3), BULLETS, NUMBERS, TASKS, QUOTE, CODE, RULE]

const mark = (label: string, icon: string, name: string, key: string, run: FormatCommand['run']): FormatCommand => ({
  label,
  icon,
  keys: mod + key,
  isActive: active(name),
  run,
})
export const BAR_COMMANDS: readonly FormatCommand[] = [
  mark('Bold', 'format_bold', 'bold', 'B', (chain) => chain.toggleBold()),
  mark('Italic', 'format_italic', 'italic', 'I', (chain) => chain.toggleItalic()),
  { ...heading(2), label: 'Heading', hint: undefined },
  BULLETS,
  TASKS,
  NUMBERS,
  QUOTE,
  mark('Strikethrough', 'format_strikethrough', 'strike', api.platform === 'darwin' ? '⇧S' : 'Shift+S', (chain) => chain.toggleStrike()),
]

/** Asks for the address; `before` runs only when one is given. Without one, the words are no link any more. */
export async function setLink(editor: Editor, before: (chain: ChainedCommands) => ChainedCommands = (chain) => chain) {
  const current = String(editor.getAttributes('link').href ?? '')
  const given = (await askForText({ title: 'Link URL', initial: current || 'https://', confirmLabel: 'Set link' }))?.trim()
  if (editor.isDestroyed || given === undefined) return
  if (!given || given === 'https://') {
    if (current) editor.chain().focus().extendMarkRange('link').unsetLink().run()
    return
  }
  const href = /^[a-z][a-z0-9+.-]*:/i.test(given) ? given : /^[^\s/@]+@[^\s/]+$/.test(given) ? `mailto:${given}` : `https://${given}`
  const chain = before(editor.chain().focus())
  if (editor.state.selection.empty && !current) {
    chain.insertContent({ type: 'text', text: given, marks: [{ type: 'link', attrs: { href } }] }).run()
  } else chain.extendMarkRange('link').setLink({ href }).run()
}
