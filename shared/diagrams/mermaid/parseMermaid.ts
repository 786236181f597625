// Turns Mermaid text into shapes and lines, laid out. Never fails: what cannot be
// carried over is told in the warnings.
import type { LayoutDirection } from '../layout/layoutDiagram.ts'
import { warn } from '../warnings.ts'
import { parseMermaidClassDiagram } from './classes.ts'
import type { MermaidImport } from './diagram.ts'
import { parseMermaidEr } from './er.ts'
import { parseMermaidFlowchart } from './flowchart.ts'
import { mermaidLines } from './text.ts'

export function parseMermaid(text: string): MermaidImport {
  const warnings: string[] = []
  // Gives an empty diagram but keeps the warnings gathered so far, so a fault halfway does not
  // lose them.
  const nothing = (sentence: string): MermaidImport => {
    warn(warnings, sentence)
    return { nodes: [], edges: [], warnings }
  }
  try {
    const lines = mermaidLines(text)
    const [header, ...rest] = lines
    if (header === undefined) return nothing('The Mermaid text is empty')
    // The lookahead asks for a space, a semicolon or the end after the keyword, so that a longer
    // word such as "graphs" is not taken for it.
    if (/^(?:flowchart|graph)(?:-elk)?(?=[\s;]|$)/i.test(header)) {
      const found = /^[a-z-]+\s*(TB|TD|BT|LR|RL)?(?=[\s;]|$)\s*;?\s*/i.exec(header)
      const direction = (found?.[1] ?? '').toUpperCase()
      // What follows the direction on the header line is a statement of its own: "graph LR; A-->B"
      // leaves "A-->B", which is handed on as a separate line after the header.
      const more = header.slice(found?.[0].length ?? header.length)
      // TD means the same as TB, which also serves when no direction is given.
      const known: LayoutDirection = direction === 'LR' || direction === 'RL' || direction === 'BT' ? direction : 'TB'
      return parseMermaidFlowchart([header, ...(more ? [more] : []), ...rest], known, warnings)
    }
    if (/^erDiagram\b/i.test(header)) return parseMermaidEr(lines, warnings)
    if (/^classDiagram(?:-v2)?(?=\s|$)/i.test(header)) return parseMermaidClassDiagram(lines, warnings)
    const first = header.split(/\s/)[0]
    return nothing(`Mermaid "${first}" diagrams are not supported; supported types are flowchart/graph, erDiagram and classDiagram`)
  } catch (fault) {
    return nothing(`Mermaid import failed: ${fault instanceof Error ? fault.message : String(fault)}`)
  }
}
