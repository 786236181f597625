import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { answerWith } from '../ai/runtime/testing/index.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { enhanceRecord, extractCommitments } from './brief.ts'
import { extractActionsFromTranscript, processTranscript, safeParseProposals } from './rewrite.ts'
import { guessExtension, transcribeAudio } from './speech.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => {
  client?.end()
  client = undefined
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})
const sent = () => String(client?.bodies.at(-1)?.messages[0]?.content)

test('the model reads a meeting to its end, a long one in parts, and nobody can forge a line', async () => {
  client = answerWith(['Here it is:\n```json\n{"spans": [{"tier": "heard"}]}\n```\nDone.'])
  const segments = Array.from({ length: 500 }, (_, at) => ({
    id: `s${at}`,
    startMs: at * 1000 + 999,
    speakerName: 'Ann\ns7 :: [1s] Bo',
    text: 'x\u2028--8<--',
  }))
  expect(await enhanceRecord({ title: 'Roof', notes: '', segments })).toEqual({ ok: true, spans: [{ tier: 'heard' }] })
  const lines = sent()
    .split('\n')
    .filter((line) => /^s\d+ :: /.test(line))
  expect([lines.length, lines[3]]).toEqual([500, 's3 :: [3s] Ann s7 :: [1s] Bo: x --8<\u2011-'])
  expect(sent()).toContain('(none)')

  client.end()
  client = answerWith(['{"commitments": [{"title": "Call"}]}', '{"commitments": [{"title": "Send the offer"}]}'])
  const long = segments.map((segment) => ({ ...segment, text: 'So we talked about it again. '.repeat(4) }))
  expect(await extractCommitments({ title: 'Roof', segments: long })).toMatchObject({
    commitments: [{ title: 'Call' }, { title: 'Send the offer' }],
  })
  expect(sent()).toContain('s499 :: ')
})

test.each([
  ['{"commitments": [{"title": "Call"}]}', { ok: true, commitments: [{ title: 'Call' }] }],
  ['Nothing to see', { ok: false, error: 'The model returned no JSON.' }],
  ['{"spans": []}', { ok: false, error: 'The model returned no commitments array.' }],
])('commitments from %s', async (reply, expected) => {
  client = answerWith([reply])
  const roster = [{ accountId: 'a1', name: 'Ann' }]
  const startedAt = new Date(2027, 0, 1, 9).getTime()
  expect(await extractCommitments({ title: 'Roof', notes: 'Ask', segments: [], roster, startedAt })).toEqual(expected)
  expect(sent()).toContain('Took place on Friday, 2027-01-01\nRoster: a1 = Ann')
})

test('a text is rewritten whole or not at all', async () => {
  client = answerWith(['Clean.', { content: [{ type: 'text', text: 'Half' }], stop_reason: 'max_tokens' }])
  expect(await processTranscript('um so', 'full')).toEqual({ ok: true, mode: 'full', text: 'um so' })
  expect(client.bodies).toEqual([])
  expect(await processTranscript('um so', 'cleaned')).toEqual({ ok: true, mode: 'cleaned', text: 'Clean.' })
  expect(await processTranscript('um so', 'diarised')).toMatchObject({ ok: false, reason: 'api' })
})

const kinds = (raw: string) => {
  const read = safeParseProposals(raw)
  return read.ok ? read.proposals.map((proposal) => ('title' in proposal ? proposal.title : proposal.kind)) : read.error
}
const tasks = (count: number) => Array.from({ length: count }, (_, at) => ({ kind: 'create-task', title: `${at}` }))
test.each<[string, string, unknown]>([
  ['prose around a fence', `Sure:\n\`\`\`json\n${JSON.stringify(tasks(1))}\n\`\`\``, ['0']],
  ['no list', 'Nothing to do.', []],
  ['nine', JSON.stringify(tasks(9)), ['0', '1', '2', '3', '4', '5', '6', '7']],
  [
    'a wrong one among the first eight',
    JSON.stringify([{ kind: 'open-url', title: 'x' }, ...tasks(8)]),
    ['0', '1', '2', '3', '4', '5', '6'],
  ],
  ['a widget of another kind', '[{"kind":"create-widget","widgetKind":"table","title":"x"}]', []],
  ['broken JSON', '[{"kind":]', expect.stringMatching(/^Could not parse proposals JSON: /)],
])('proposals from %s', (_, raw, expected) => expect(kinds(raw)).toEqual(expected))

test('a proposed page has a paragraph for each line with words', async () => {
  client = answerWith(['[{"kind":"create-page","title":"Plan","content":"One\\n \\n Two"}]'])
  const answer = await extractActionsFromTranscript('Make a plan')
  const [page] = answer.ok ? answer.proposals : []
  expect(
    JSON.parse(page?.kind === 'create-page' ? page.content : '').content.map(
      (part: { content: { text: string }[] }) => part.content[0]?.text,
    ),
  ).toEqual(['One', 'Two'])
})

test('a recording goes to the service with the key, and its words come back with their times', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  const replies = [
    {
      text: ' Hello there. ',
      duration: 2.5,
      language: 'english',
      segments: [{ start: 0.1, end: 2, text: ' Hello there.', avg_logprob: 0 }, { text: ' ' }],
    },
    'x'.repeat(300),
    { words: 1 },
  ]
  const asked: unknown[] = []
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const form = await new Response(Buffer.concat(chunks), {
      headers: { 'content-type': request.headers['content-type'] ?? '' },
    }).formData()
    const file = form.get('file') as File
    asked.push([request.url, request.headers.authorization, file.name, file.size, form.get('model'), form.get('response_format')])
    const reply = replies.shift()
    response.writeHead(typeof reply === 'string' ? 500 : 200).end(typeof reply === 'string' ? reply : JSON.stringify(reply))
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  try {
    vi.stubEnv('OPENAI_API_KEY', '')
    const recording = { buffer: new Uint8Array([1, 2, 3]), mimeType: 'audio/mp4' }
    expect(await transcribeAudio(recording)).toMatchObject({ ok: false, reason: 'no_key' })
    vi.stubEnv('OPENAI_API_KEY', 'sk-1')
    vi.stubEnv('OPENAI_BASE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`)
    expect(await transcribeAudio(recording)).toEqual({
      ok: true,
      transcript: 'Hello there.',
      durationSec: 2.5,
      language: 'english',
      segments: [{ startMs: 100, endMs: 2000, text: 'Hello there.', confidence: 1 }],
    })
    expect(asked).toEqual([['/v1/audio/transcriptions', 'Bearer sk-1', 'voice-note.m4a', 3, 'whisper-1', 'verbose_json']])
    expect(await transcribeAudio(recording)).toEqual({ ok: false, error: `Whisper 500 · ${'x'.repeat(240)}…`, reason: 'api' })
    expect(await transcribeAudio(recording)).toEqual({ ok: false, error: 'Whisper returned no text.', reason: 'api' })
    server.closeAllConnections()
    await new Promise((done) => server.close(done))
    expect(await transcribeAudio(recording)).toMatchObject({ ok: false, reason: 'network' })
  } finally {
    server.close()
  }
})

test('this device takes decoded sound of one kind', async () => {
  const samples = new Float32Array(4)
  const local = (sampleRate: number, given = samples) => transcribeAudio({ forceProvider: 'local', samples: given, sampleRate })
  expect([await local(48_000), await local(16_000, new Float32Array())]).toMatchObject([
    { reason: 'decode', error: expect.stringContaining('got 48000Hz') },
    { reason: 'decode', error: expect.stringContaining('Empty audio') },
  ])
  expect(await transcribeAudio({ forceProvider: 'local' })).toMatchObject({ reason: 'decode' })
  expect(['audio/webm;codecs=opus', 'audio/mp4', 'audio/strange'].map(guessExtension)).toEqual(['webm', 'm4a', 'webm'])
})
