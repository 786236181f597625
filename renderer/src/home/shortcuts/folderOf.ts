import { api } from '../../lib/api/index.ts'

/** The name of the folder that a document is filed in; null at the top, and when nobody can say. */
export async function folderOf(documentId: string): Promise<string | null> {
  const location = await api.fileManager.locateDocument(documentId).catch(() => null)
  return location?.path.at(-1)?.name ?? null
}
