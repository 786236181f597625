import type { DrawImage } from '../../../../shared/draw/doc/types.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'

/** The only thing that is selected, when it is a picture. */
export const selectedImage = (editor: DrawEditor): DrawImage | undefined => {
  const [id, another] = editor.get().selection
  const node = id !== undefined && another === undefined ? findDrawObject(editor.doc(), id)?.node : undefined
  return node?.type === 'image' ? node : undefined
}
