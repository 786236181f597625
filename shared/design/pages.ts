// What a page shows beside its own elements: those of its master, without what lies on hidden layers.
import { hasWords } from '../slides/text.ts'
import { BASE_LAYER, BASE_LAYER_ID } from './body.ts'
import type { DesignBody, DesignElement, DesignLayer, DesignMaster, DesignPage } from './types.ts'

type Masters = Pick<DesignBody, 'masters'>
export function masterForPage({ masters = [] }: Masters, page: Pick<DesignPage, 'masterId'> | undefined): DesignMaster | undefined {
  if (!page || page.masterId === null) return undefined
  return page.masterId === undefined ? masters[0] : masters.find(({ id }) => id === page.masterId)
}

export const pageNumberOf = ({ pageNumberStart = 1 }: Pick<DesignBody, 'pageNumberStart'>, index: number): number => pageNumberStart + index
export const pageCountOf = ({ pages }: Partial<Pick<DesignBody, 'pages'>>): number => pages?.length ?? 1

export interface PageNumbers {
  page: number
  pages: number
}
export const resolvePageTokens = (text: string, { page, pages }: PageNumbers): string =>
  text.replaceAll('{#}', String(page)).replaceAll('{pages}', String(pages))
export const hasPageToken = (text: string): boolean => text.includes('{#}') || text.includes('{pages}')

export const resolveMasterElements = ({ elements }: Pick<DesignMaster, 'elements'>, numbers: PageNumbers): DesignElement[] =>
  elements.map((element) => {
    const paragraphs = hasWords(element) ? element.paragraphs : []
    if (!paragraphs?.some(({ runs }) => runs.some(({ text }) => hasPageToken(text)))) return element
    const resolved = paragraphs.map((paragraph) => ({
      ...paragraph,
      runs: paragraph.runs.map((run) => ({ ...run, text: resolvePageTokens(run.text, numbers) })),
    }))
    return { ...element, paragraphs: resolved } as DesignElement
  })

type Layers = Pick<DesignBody, 'layers'>
/** One list for all: what follows the layers would take a new one for a change, at every reading. */
const ONLY_BASE: readonly DesignLayer[] = [BASE_LAYER]
export const designLayers = ({ layers }: Layers): readonly DesignLayer[] => (layers?.length ? layers : ONLY_BASE)
export const layerOfElement = ({ layerId }: Pick<DesignElement, 'layerId'>): string => layerId ?? BASE_LAYER_ID
export const elementVisible = (design: Layers, element: Pick<DesignElement, 'layerId'>): boolean =>
  designLayers(design).find(({ id }) => id === layerOfElement(element))?.visible ?? true
