// A window saves whole texts. What others have written since it read the old one stays.
import { mergeTexts } from '../../shared/mergeTexts.ts'
import { mergeContent, WRITTEN_KINDS } from '../../shared/sync/mergeContent.ts'

/** `began`: the content from which the new one was written, if that is known. */
export function besideOthers<Patch extends { content?: string }>(
  patch: Patch,
  { kind, content }: { kind: string; content: string },
  began: string | undefined,
): Patch {
  if (patch.content === undefined || began === undefined) return patch
  if (began === content || patch.content === content || !WRITTEN_KINDS.includes(kind)) return patch
  const joined = mergeContent(began, patch.content, content)
  return joined ? { ...patch, content: joined.content } : patch
}

/** The same for the notes of a desk or task. */
export const notesBesideOthers = (notes: string, stored: string, began: string | undefined): string =>
  began === undefined || began === stored ? notes : mergeTexts(began, notes, stored)
