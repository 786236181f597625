// What an element is called: by other elements, and by people.
import type { SvgElement } from './tree.ts'

/** Names that a program gave by itself say nothing. */
const MACHINE_MADE = /^(?:svg|path|g|rect|circle|ellipse|line|polygon|polyline|text|tspan|image|use|xmlid|layer|group)?[-_\d]*$/i
export function displayName(element: SvgElement): string | undefined {
  // Editors keep the names that people see in a namespace of their own.
  const own = element.attributes.find(({ name, space }) => space === 'other' && name === 'label')?.value ?? element.get('data-name')
  if (own?.trim()) return own.trim().slice(0, 200)
  const id = element.get('id')?.replace(/_x([\dA-Fa-f]{2,4})_/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
  const name = id
    ?.replace(/_\d+_$/, '')
    .replaceAll('_', ' ')
    .trim()
  return name && id && !MACHINE_MADE.test(id) ? name.slice(0, 200) : undefined
}

/** "#50%" is no encoded text. */
export function plainId(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
