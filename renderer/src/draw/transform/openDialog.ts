// The dialogs in which a transform is typed.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import type { DrawEditor } from '../core/editor.ts'

export type TransformKind = 'move' | 'rotate' | 'reflect' | 'scale' | 'shear'

/** Without an origin it is about the reference point that was used last. */
export const askTransform = (editor: DrawEditor, kind: TransformKind, origin?: DrawPoint): void =>
  editor.run(`object.transform.${kind}`, origin && { origin })
