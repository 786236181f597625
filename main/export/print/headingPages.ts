// Contents name the page of each heading. Only the printer knows it: it writes down in the PDF where links lead to.
import type { PrintRender } from '../render/render.ts'

const NODE = /(\d+) 0 obj\s*<<\s*\/Type \/Pages\b([\s\S]*?)endobj/g

/** The pages in their order, by the numbers that they have in the file. */
function pageOrder(pdf: string): ReadonlyMap<string, number> {
  const children = new Map<string, string[]>()
  let root = ''
  for (const [, id = '', rest = ''] of pdf.matchAll(NODE)) {
    children.set(id, /\/Kids \[([^\]]*)\]/.exec(rest)?.[1]?.match(/\d+(?= 0 R)/g) ?? [])
    if (!rest.includes('/Parent ')) root = id
  }
  const order = new Map<string, number>()
  const visit = (id: string): void => {
    const inside = children.get(id)
    if (inside) inside.forEach(visit)
    else order.set(id, order.size + 1)
  }
  visit(root)
  return order
}

export function headingPages(file: Uint8Array): ReadonlyMap<string, number> {
  const pdf = Buffer.from(file.buffer, file.byteOffset, file.byteLength).toString('latin1')
  const order = pageOrder(pdf)
  const found = [...pdf.matchAll(/\/(heading-\d+) \[(\d+) 0 R \/XYZ/g)]
  return new Map(found.flatMap(([, name = '', page = '']) => (order.has(page) ? [[name, order.get(page) ?? 0]] : [])))
}

/** What puts them into the page that has been printed once. The room for them is there, so nothing moves. */
export const numberContents: NonNullable<PrintRender['again']> = (pdf) => {
  const pages = Object.fromEntries(headingPages(pdf))
  return `((pages) => { for (const place of document.querySelectorAll('[data-page]')) place.textContent = pages[place.dataset.page] ?? '' })(${JSON.stringify(pages)})`
}
