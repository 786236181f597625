// Which stored pictures are drawings: these have no pixels that could be too few.
import { useEffect, useMemo, useState } from 'react'
import { allElements } from '../../../../shared/design/changes.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { api } from '../../lib/api/index.ts'

const STORED = /^zv-file:\/\/([\w-]+)/
const NONE: ReadonlySet<string> = new Set()

export function useDrawings(design: DesignBody): ReadonlySet<string> {
  const [drawings, setDrawings] = useState(NONE)
  const addresses = useMemo(() => {
    const pictures = allElements(design).flatMap((element) => (element.type === 'image' && STORED.test(element.src) ? element.src : []))
    return [...new Set(pictures)].sort().join(' ')
  }, [design])
  useEffect(() => {
    let isOver = false
    const isDrawing = async (address: string) => {
      const file = await api.files.get(STORED.exec(address)?.[1] ?? '').catch(() => null)
      return file?.mimeType?.startsWith('image/svg') === true
    }
    const all = addresses.split(' ').filter(Boolean)
    void Promise.all(all.map(isDrawing)).then((answers) => {
      if (!isOver) setDrawings(new Set(all.filter((_, at) => answers[at])))
    })
    return () => {
      isOver = true
    }
  }, [addresses])
  return drawings
}
