// For what has to be stored or drawn before it can stand in a text: it goes where the caret was when it was asked for, and takes the
// keyboard from nobody who has gone on writing meanwhile.
import type { Editor, JSONContent } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { isWritingOn, latestPress } from '../writingOn.ts'
import { leaveWord, outsideWord } from './besideWords.ts'

interface Transacted {
  transaction: Transaction
  appendedTransactions?: Transaction[]
}

export interface KeptPlace {
  insert(content: JSONContent[]): boolean
  /** For what does not come after all. */
  end(): void
}

export function keepPlace(editor: Editor): KeptPlace {
  const press = latestPress()
  let { from, to } = editor.state.selection
  let isSame = true
  const follow = ({ transaction, appendedTransactions = [] }: Transacted) => {
    for (const { docChanged, mapping } of [transaction, ...appendedTransactions]) {
      if (!docChanged) continue
      isSame = false
      // What was marked has been written over, or is somebody's who goes on with it.
      from = mapping.map(from, -1)
      to = from
    }
  }
  editor.on('transaction', follow)
  const end = () => void editor.off('transaction', follow)
  return {
    end,
    insert(content) {
      end()
      if (editor.isDestroyed) return false
      const { selection } = editor.state
      const isBlock = editor.schema.nodes[content[0]?.type ?? '']?.isBlock
      const chain = isWritingOn(press) && !editor.view.hasFocus() ? editor.chain() : editor.chain().focus()
      if (isSame && selection.from === from && selection.to === to)
        return (isBlock ? chain.command(leaveWord) : chain).insertContent(content).run()
      // What was written since goes on behind it, and needs no empty line.
      const at = isBlock ? outsideWord(editor.state.doc, from) : from
      const { parent, parentOffset } = editor.state.doc.resolve(at)
      const last = content.at(-1)
      const isLineMade = parent.isTextblock && parentOffset < parent.content.size && last?.type === 'paragraph' && !last.content
      return chain.insertContentAt(at, isLineMade ? content.slice(0, -1) : content, { updateSelection: false }).run()
    },
  }
}
