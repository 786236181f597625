// Reads one calendar feed for the core and ends. Feeds come from outside: one that never ends is stopped with its process.
import { type IcsParseResult, parseIcs } from '../../shared/ics/parse.ts'

interface Request {
  text: string
  from: number
  to: number
}
/** A long text that a series repeats would travel with each occurrence. */
const MOST_WORDS = 32_000_000

function within(result: IcsParseResult): IcsParseResult {
  let room = MOST_WORDS
  const events = result.events.map((event) => {
    room -= event.description?.length ?? 0
    return room >= 0 ? event : { ...event, description: undefined }
  })
  return { ...result, events }
}

process.on('disconnect', () => process.exit(0))
process.on('message', ({ text, from, to }: Request) => {
  process.send?.(within(parseIcs(text, from, to)), () => process.exit(0))
})
