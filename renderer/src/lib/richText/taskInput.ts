// "- [ ] " is a task, as everywhere where Markdown is typed. The dash alone has made a point of a list by then, which becomes the task.
import { Extension, InputRule } from '@tiptap/core'

/** Whether the mark typed at the beginning of a point is the one that stands there already. */
function isOwnMark(mark: string, list: string | undefined, number: number): boolean {
  if (/\d/.test(mark)) return list === 'orderedList' && Number.parseInt(mark, 10) === number
  return list === 'bulletList' || list === 'taskList'
}

export const taskInput = Extension.create({
  name: 'taskInput',
  addInputRules() {
    return [
      // Whoever writes the dash of the next point by hand finds it there already.
      new InputRule({
        find: /^([-+*]|\d{1,9}\.)\s$/,
        handler: ({ state, range, match, chain }) => {
          const { $from } = state.selection
          const list = $from.depth > 2 ? $from.node(-2) : undefined
          if (!list || $from.index(-1) > 0) return null
          const number = Number(list.attrs.start ?? 1) + $from.index(-2)
          if (!isOwnMark(match[1] ?? '', list.type.name, number)) return null
          chain().deleteRange(range).run()
        },
      }),
      new InputRule({
        find: /^\[([ xX]?)\]\s$/,
        handler: ({ state, range, match, chain }) => {
          const { $from } = state.selection
          const item = $from.node(-1)
          const list = $from.node(-2)
          if (item?.type.name === 'taskItem')
            return void chain()
              .deleteRange(range)
              .updateAttributes('taskItem', { checked: /x/i.test(match[1] ?? '') })
              .run()
          if (item?.type.name !== 'listItem' || list?.type.name !== 'bulletList') return null
          chain()
            .deleteRange(range)
            .toggleTaskList()
            .updateAttributes('taskItem', { checked: /x/i.test(match[1] ?? '') })
            .run()
        },
      }),
    ]
  },
})
