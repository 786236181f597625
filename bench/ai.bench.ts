import { startModelServer } from '../main/ai/embedding/testing.ts'
import { reviewOutput } from '../main/ai/review/index.ts'
import { getModelClient } from '../main/ai/runtime/anthropic.ts'
import { routedClient } from '../main/ai/runtime/client.ts'
import { startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { openTestDatabase } from '../main/db/testing.ts'
import { setEmbeddings } from '../main/knowledge/vectors/kept.ts'
import { nearness } from '../main/knowledge/vectors/questions.ts'
import { median, type Row } from './row.ts'
import { seeded } from './workspace.ts'

export const title = 'AI'

/** Ten thousand passages as a model of middling size reads them. */
async function searchByMeaning(): Promise<Row[]> {
  const workspace = openTestDatabase()
  const random = seeded(5)
  const vector = () => Array.from({ length: 768 }, () => random() - 0.5)
  const server = await startModelServer(['bge'], vector)
  try {
    const type = 'chunk:document'
    const model = 'ollama:bge'
    const passages = Array.from({ length: 10_000 }, (_, k) => ({ id: `document:${k}:0`, numbers: vector() }))
    setEmbeddings(type, model, passages)
    const [first = passages[0]] = passages
    const search = () => nearness('What is the plan?', type)
    return [
      { name: 'the first search among 10,000 meanings', value: await median(1, search), unit: 'ms' },
      { name: 'a further one', value: await median(15, search), unit: 'ms', target: 50 },
      {
        name: 'the same right after a passage was written',
        value: await median(15, () => {
          if (first) setEmbeddings(type, model, [first])
          return search()
        }),
        unit: 'ms',
        target: 50,
      },
    ]
  } finally {
    await server.end()
    workspace.end()
  }
}

export async function run(): Promise<Row[]> {
  const server = await startProviderServer()
  try {
    server.answer('A short answer of eight words, no more.')
    const own = getModelClient('key')
    const routed = routedClient(own)
    const body = { max_tokens: 100, messages: [{ role: 'user' as const, content: 'Say something. '.repeat(200) }] }
    const ask = (client: typeof own | null, model: string) => () => client?.messages.create({ ...body, model })
    const plain = ask(own, 'claude-sonnet-5-5')
    const through = ask(routed, 'route:cloud:document:claude-sonnet-5-5')
    await median(20, plain)
    await median(20, through)
    const [alone, added] = [await median(200, plain), await median(200, through)]

    const prose = (length: number) => 'On March 5 we sold 120 seats for $4,500 to Anna Bauer at 9:30 am. '.repeat(length / 66)
    const figures = (length: number, from: number) =>
      Array.from({ length: length / 6 }, (_, k) => String(from + k * 7))
        .join(' ')
        .slice(0, length)
    return [
      ...(await searchByMeaning()),
      { name: 'what routing adds to a provider’s answer', value: Math.max(0, added - alone), unit: 'ms', target: 2 },
      {
        name: 'review of 20,000 characters against 50,000',
        value: await median(10, () => reviewOutput(prose(20_000), figures(50_000, 10_000), false)),
        unit: 'ms',
        target: 50,
      },
      {
        name: 'the same when both are digits and blanks',
        value: await median(10, () => reviewOutput(figures(20_000, 10_001), figures(50_000, 10_000), false)),
        unit: 'ms',
        target: 50,
      },
      {
        name: 'the same with one number of 20,000 digits',
        value: await median(10, () => reviewOutput('7'.repeat(20_000), ' '.repeat(25_000) + '1'.repeat(25_000), false)),
        unit: 'ms',
        target: 50,
      },
    ]
  } finally {
    await server.end()
  }
}
