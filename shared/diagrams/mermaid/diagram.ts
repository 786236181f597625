// What all kinds of Mermaid diagram are read into.
import type { MapEdge, MapNode } from '../types.ts'
import { warn } from '../warnings.ts'

export interface MermaidImport {
  nodes: MapNode[]
  edges: MapEdge[]
  warnings: string[]
}

/** A line like "A & B & … --> C & D & …" multiplies: a page of text could ask for a million lines. */
const MOST_SHAPES = 5_000
const MOST_LINES = 10_000

export class MermaidDiagram {
  readonly nodes = new Map<string, MapNode>()
  readonly edges: MapEdge[] = []
  readonly warnings: string[]
  private full = false

  constructor(warnings: string[]) {
    this.warnings = warnings
  }

  warn(sentence: string): void {
    warn(this.warnings, sentence)
  }

  /** False when the diagram can hold no more. */
  addNode(node: MapNode): boolean {
    if (this.nodes.size >= MOST_SHAPES) return this.refuse()
    this.nodes.set(node.id, node)
    return true
  }

  addEdge(edge: Omit<MapEdge, 'id'>): boolean {
    if (this.edges.length >= MOST_LINES) return this.refuse()
    this.edges.push({ id: `e${this.edges.length + 1}`, ...edge })
    return true
  }

  private refuse(): boolean {
    if (!this.full)
      this.warn(
        `Only the first ${MOST_SHAPES.toLocaleString('en')} shapes and ${MOST_LINES.toLocaleString('en')} connections were imported`,
      )
    this.full = true
    return false
  }
}
