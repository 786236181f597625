// Files that the user copied in the system's file manager and pastes into the application.

export interface PastedFiles {
  files: { name: string; mimeType: string; bytes: Uint8Array }[]
  skipped: SkippedFile[]
}
export interface SkippedFile {
  name: string
  reason: string
}

/** The page's own paste event offers them under this name; whoever listens takes them. */
export const FILES_PASTED_EVENT = 'zv:files-pasted'

const MOST_FILES = 64
const MB = 1024 * 1024
/** All of them are held in memory at once. */
const MOST_TOGETHER = 200 * MB

/** Which of the copied files are read, in their order; a size of null stands for what is no file. */
export function choosePastedFiles<T extends { name: string; size: number | null }>(copied: readonly T[]) {
  const taken: T[] = []
  const skipped: SkippedFile[] = []
  let together = 0
  for (const [index, file] of copied.entries()) {
    const reason =
      index >= MOST_FILES
        ? 'more than 64 files were copied'
        : file.size === null
          ? 'not a file'
          : file.size > 40 * MB
            ? 'larger than 40 MB'
            : together + file.size > MOST_TOGETHER
              ? 'the files before it fill the 200 MB that can be pasted at once'
              : null
    if (reason) skipped.push({ name: file.name, reason })
    else {
      taken.push(file)
      together += file.size ?? 0
    }
  }
  return { taken, skipped }
}
