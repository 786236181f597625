// What a gallery keeps: the ids of its pictures, in the order in which they came.
import { isObject, parseJson, parseTextList } from '../../../../shared/records/common.ts'

export function readGallery(content: string): string[] {
  const read = parseJson(content)
  // Two people who add pictures at once may leave one there twice.
  return isObject(read) && Array.isArray(read.fileIds) ? [...new Set(parseTextList(JSON.stringify(read.fileIds)))] : []
}
