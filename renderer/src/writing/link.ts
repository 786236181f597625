// Asks for the address of a link and puts it on the selected words.
import type { Editor } from '@tiptap/core'
import { officeDocType } from '../../../shared/officeFiles.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { fileOfLink } from './fileLinks.ts'

export async function editLink(editor: Editor): Promise<void> {
  const current = String(editor.getAttributes('link').href ?? '')
  const given = await askForText({
    title: current ? 'Change link' : 'Insert link',
    ...(current && { label: 'Leave it empty to remove the link.' }),
    initial: current || 'https://',
    confirmLabel: 'Set link',
  })
  if (given === null || editor.isDestroyed) return
  const address = given.trim()
  const chain = editor.chain().focus()
  if (!address || /^https?:\/\/$/i.test(address)) {
    if (current) chain.extendMarkRange('link').unsetLink().run()
    return
  }
  const file = fileOfLink(address)
  const isFile = file !== null && (officeDocType(file) !== null || /\.pdf$/i.test(file)) && !/\w\.\w+\//.test(address)
  // "localhost:3000" begins like a scheme, and is none.
  const href =
    /^(?:https?:|mailto:|tel:|ombrix:|#|\/)/i.test(address) || isFile
      ? address
      : /^[^\s/@]+@[^\s/]+$/.test(address)
        ? `mailto:${address}`
        : `https://${address}`
  if (editor.state.selection.empty && !current) {
    const words = { type: 'text', text: address, marks: [{ type: 'link', attrs: { href } }] }
    chain
      .insertContent([words, { type: 'text', text: ' ' }])
      .unsetMark('link')
      .run()
  } else chain.extendMarkRange('link').setLink({ href }).run()
}
