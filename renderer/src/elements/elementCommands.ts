// The commands that every editor of elements has: steps back and forth, the search, the order and the places of elements, and how their
// words look. They read the open page when they are asked.
import type { AlignKind, Order } from '../../../shared/slides/arrange.ts'
import { type EditorCommand, READ_ONLY_REASON, verbCommand } from '../editorKit/index.ts'
import { align, centre, distribute, group, hasMark, reorder, toggleMark, ungroup } from './actions.ts'
import type { ElementSession, ElementState } from './session.ts'
import { NO_SELECTION } from './strips/tools.tsx'

type Extra = Partial<Omit<EditorCommand, 'id' | 'label' | 'run'>>
/** Whether a command can be used, and why not. */
export type Condition = readonly [holds: () => boolean, why: string]

/** What is being typed is on the page before a command looks at it. */
export const afterWriting = <State extends ElementState, Step>(
  session: ElementSession<State, Step>,
  commands: readonly EditorCommand[],
): EditorCommand[] =>
  commands.map((command) => ({
    ...command,
    run() {
      session.words.current?.write()
      session.fitText.current?.()
      return command.run()
    },
  }))

export interface ElementCommandWords {
  /** Begins their ids: "sl". */
  prefix: string
  /** Where things are centred: "slide". */
  page: string
  toAlign: string
  toDistribute: string
  toGroup: string
  /** What has to be so for words to get another look. */
  styled: readonly Condition[]
}

/** Of one editor: how it makes its commands, and those that all have. */
export function elementCommands<State extends ElementState, Step>(session: ElementSession<State, Step>, words: ElementCommandWords) {
  const { prefix, page, toAlign, toDistribute, toGroup, styled } = words
  /** Why it is off now, if it is. */
  const when = (...conditions: readonly Condition[]) => ({
    enabled: () => conditions.every(([holds]) => holds()),
    reason: () => conditions.find(([holds]) => !holds())?.[1],
  })
  const edit = (...conditions: readonly Condition[]) => when([() => !session.readOnly, READ_ONLY_REASON], ...conditions)
  const selected = (least: number, why: string): Condition => [() => session.selected.size >= least, why]
  const some = selected(1, NO_SELECTION)
  const command = (id: string, label: string, groupName: string, icon: string, run: () => unknown, extra: Extra = {}): EditorCommand => ({
    id: `${prefix}-${id}`,
    label,
    group: groupName,
    icon,
    run,
    ...edit(),
    ...extra,
  })

  const arranged = (id: string, label: string, icon: string, where: Order) =>
    command(id, label, 'Arrange', icon, () => reorder(session, where), { keywords: 'z order', ...edit(some) })
  const aligned = (id: string, label: string, icon: string, kind: AlignKind, keywords?: string) =>
    command(id, label, 'Align', icon, () => align(session, kind), { ...(keywords && { keywords }), ...edit(selected(2, toAlign)) })
  const spread = (id: string, label: string, icon: string, axis: 'h' | 'v') =>
    command(id, label, 'Align', icon, () => distribute(session, axis), { keywords: 'space even', ...edit(selected(3, toDistribute)) })
  const centred = (id: string, label: string, icon: string, axis: 'h' | 'v') =>
    command(id, `Centre on ${page} ${label}`, 'Arrange', icon, () => centre(session, axis), {
      keywords: 'align center middle slide',
      ...edit(some),
    })
  const marked = (mark: 'bold' | 'italic' | 'underline', label: string, key: string) =>
    command(mark, label, 'Text', `format_${mark === 'underline' ? 'underlined' : mark}`, () => toggleMark(session, mark), {
      keys: ['mod', key],
      checked: () => hasMark(session, mark),
      ...edit(...styled),
    })

  const shared: EditorCommand[] = [
    verbCommand(`${prefix}-undo`, 'undo', session.undo, {
      group: 'Edit',
      icon: 'undo',
      ...edit([() => session.state.canUndo, 'Nothing to undo.']),
    }),
    verbCommand(`${prefix}-redo`, 'redo', session.redo, {
      group: 'Edit',
      icon: 'redo',
      ...edit([() => session.state.canRedo, 'Nothing to redo.']),
    }),
    verbCommand(`${prefix}-find`, 'find', () => session.openFind(false), {
      group: 'Edit',
      icon: 'search',
      keywords: 'search',
      ...when(),
    }),
    verbCommand(`${prefix}-find-replace`, 'findAndReplace', () => session.openFind(true), {
      group: 'Edit',
      icon: 'find_replace',
      keywords: 'search replace',
      ...edit(),
    }),
    verbCommand(`${prefix}-group`, 'group', () => group(session), {
      group: 'Arrange',
      icon: 'group_work',
      keywords: 'combine link',
      ...edit(selected(2, toGroup)),
    }),
    verbCommand(`${prefix}-ungroup`, 'ungroup', () => ungroup(session), {
      group: 'Arrange',
      icon: 'category',
      keywords: 'split separate',
      ...edit([() => session.chosen.some(({ groupId }) => groupId), 'Select a group to ungroup.']),
    }),
    verbCommand(`${prefix}-front`, 'bringToFront', () => reorder(session, 'front'), {
      group: 'Arrange',
      keywords: 'z order top',
      ...edit(some),
    }),
    arranged('forward', 'Bring forward', 'arrow_upward', 'forward'),
    arranged('backward', 'Send backward', 'arrow_downward', 'back'),
    verbCommand(`${prefix}-back`, 'sendToBack', () => reorder(session, 'backmost'), {
      group: 'Arrange',
      keywords: 'z order bottom',
      ...edit(some),
    }),
    centred('ch', 'horizontally', 'align_horizontal_center', 'h'),
    centred('cv', 'vertically', 'align_vertical_center', 'v'),
    aligned('al', 'Align left edges', 'align_horizontal_left', 'left'),
    aligned('acx', 'Align horizontal centres', 'align_horizontal_center', 'centerX', 'center middle'),
    aligned('ar', 'Align right edges', 'align_horizontal_right', 'right'),
    aligned('at', 'Align top edges', 'align_vertical_top', 'top'),
    aligned('amy', 'Align vertical centres', 'align_vertical_center', 'middleY', 'middle center'),
    aligned('ab', 'Align bottom edges', 'align_vertical_bottom', 'bottom'),
    spread('dh', 'Distribute horizontally', 'horizontal_distribute', 'h'),
    spread('dv', 'Distribute vertically', 'vertical_distribute', 'v'),
    marked('bold', 'Bold', 'b'),
    marked('italic', 'Italic', 'i'),
    marked('underline', 'Underline', 'u'),
  ]
  return { when, edit, some, command, shared }
}
