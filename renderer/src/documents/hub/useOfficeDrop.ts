// Files of other programs that are dropped on the list of documents open in their editor.
import { type DragEvent, useRef, useState } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { explainUnread, OFFICE_EXTENSIONS, officeDocType } from '../../../../shared/officeFiles.ts'
import { documentOfFile, officeSourceOf, openOfficeFile } from '../../lib/documents/officeFiles.ts'
import { showNotice } from '../../lib/notice/notices.ts'

type Source = Parameters<typeof openOfficeFile>[0]
const hasFiles = ({ types }: DataTransfer) => types.includes('Files') || types.includes(FILE_DRAG_TYPE)

/** What is dropped can only be read before the first wait. */
function sourcesOf(data: DataTransfer): { sources: (() => Promise<Source>)[]; others: string[] } {
  const dragged = parseFileDragPayload(data.getData(FILE_DRAG_TYPE))
  const found = dragged.ok
    ? dragged.payload.refs.map(({ kind, name, entryId }) => ({
        name,
        isFile: kind === 'file',
        read: async (): Promise<Source> => ({ fileId: entryId }),
      }))
    : [...data.files].map((file) => ({
        name: file.name,
        isFile: true,
        read: (): Promise<Source> => officeSourceOf(file),
      }))
  const isOffice = ({ name, isFile }: (typeof found)[number]) => isFile && officeDocType(name) !== null
  return { sources: found.filter(isOffice).map(({ read }) => read), others: found.filter((one) => !isOffice(one)).map(({ name }) => name) }
}

export function chooseOfficeFile(): void {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: OFFICE_EXTENSIONS.map((extension) => `.${extension}`).join(',') })
  input.addEventListener('change', async () => {
    const [file] = input.files ?? []
    if (file) await openOfficeFile(await officeSourceOf(file))
  })
  input.click()
}

export function useOfficeDrop() {
  const [over, setOver] = useState(false)
  const depth = useRef(0)
  const leave = () => {
    depth.current = 0
    setOver(false)
  }
  return {
    over,
    handlers: {
      onDragEnter: (event: DragEvent) => {
        if (!hasFiles(event.dataTransfer)) return
        depth.current++
        setOver(true)
      },
      onDragLeave: (event: DragEvent) => {
        if (hasFiles(event.dataTransfer) && --depth.current <= 0) leave()
      },
      onDragOver: (event: DragEvent) => {
        if (!hasFiles(event.dataTransfer)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      },
      onDrop: async (event: DragEvent) => {
        if (!hasFiles(event.dataTransfer)) return
        event.preventDefault()
        event.stopPropagation()
        leave()
        const { sources, others } = sourcesOf(event.dataTransfer)
        if (others.length) {
          const [name = ''] = others
          const text = others.length === 1 ? explainUnread(name) : `No editor here reads ${others.length} of them.`
          showNotice({ text: `${text} Files takes files of every kind.`, icon: 'info' }, 8000)
        }
        const [only, ...more] = sources
        if (only && !more.length) await openOfficeFile(await only())
        else for (const read of sources) await documentOfFile(await read())
      },
    },
  }
}
