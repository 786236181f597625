// Reads from a prompt's wording whether the answer must be JSON, and of which shape.
import type { JsonShape } from './runtime.ts'

const NO_JSON = /\b(?:no|not|never|without)\s+(?:a\s)?json\b/i
const ASKS =
  /\b(?:return|respond|reply|output|answer)\b[^.\n]{0,60}\bjson\b|\b(?:json only|valid json|strict json|single json|single valid json|json object|json array)\b/i
const PROSE =
  /\breturn only the (?:resulting|transformed|rewritten|revised|translated|corrected) (?:text|passage)\b|\bplain[ -]text (?:answer|reply) only\b/i
const ARRAY = /\bjson array\b|start with \[/i
const OBJECT = /\bjson object\b|first character (?:must be|of your reply is) \{|"[^"\s]+"\s*:/i

/** Instructions stand at the start or the end of a long turn. */
const instructionPart = (turn: string) => (turn.length <= 800 ? turn : `${turn.slice(0, 400)}\n${turn.slice(-400)}`)

export function jsonIntent(system: string, lastUser: string): JsonShape | null {
  const instruction = instructionPart(lastUser)
  const shape = (): JsonShape => {
    const all = `${system}\n${instruction}`
    return ARRAY.test(all) && !OBJECT.test(all) ? 'array' : 'object'
  }
  if (NO_JSON.test(system)) return null
  if (ASKS.test(system)) return shape()
  if (PROSE.test(system) || NO_JSON.test(instruction) || !ASKS.test(instruction)) return null
  return shape()
}
