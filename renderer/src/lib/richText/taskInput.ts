// "- [ ] " is a task, as everywhere where Markdown is typed. The dash alone has made a point of a list by then, which becomes the task.
import { Extension, InputRule } from '@tiptap/core'

export const taskInput = Extension.create({
  name: 'taskInput',
  addInputRules() {
    return [
      new InputRule({
        find: /^\[([ xX]?)\]\s$/,
        handler: ({ state, range, match, chain }) => {
          const { $from } = state.selection
          const item = $from.node(-1)
          const list = $from.node(-2)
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
