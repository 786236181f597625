// Writes speech models of the real sizes with random weights: they take the time of the real ones, and "hear" a fixed text in any sound.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SOUND_AND_WORDS } from '../main/ai/device/testModels/speech.ts'
import type { SpeechModel } from '../shared/ai/speechModel.ts'

interface Size {
  width: number
  layers: number
  /** How many sentences it hears in half a minute. */
  sentences: number
}
const SIZES: Record<SpeechModel, Size> = {
  tiny: { width: 384, layers: 4, sentences: 1 },
  base: { width: 512, layers: 6, sentences: 6 },
}
const HEAD = 64
const FRAMES = 1500
const LONGEST_TEXT = 448
const WORDS_PER_SENTENCE = 16
const SENTENCE_SECONDS = 5

const WORDS = 50_257
const LANGUAGES = 99
const END = WORDS
const START = END + 1
const ENGLISH = START + 1
const TRANSLATE = ENGLISH + LANGUAGES
const TRANSCRIBE = TRANSLATE + 1
const NO_TIMES = TRANSCRIBE + 4
const FIRST_TIME = NO_TIMES + 1
const TOKENS = FIRST_TIME + 1501

// ── the file format ──────────────────────────────────────────────────────────
const TYPES = { float: 1, uint8: 2, int64: 7, bool: 9 } as const
type Type = keyof typeof TYPES

function varint(value: number): Buffer {
  const bytes: number[] = []
  let rest = BigInt.asUintN(64, BigInt(value))
  while (rest > 127n) {
    bytes.push(Number(rest & 127n) | 128)
    rest >>= 7n
  }
  return Buffer.from([...bytes, Number(rest)])
}
const int = (field: number, value: number) => Buffer.concat([varint(field * 8), varint(value)])
const part = (field: number, ...content: Buffer[]) => {
  const length = content.reduce((sum, one) => sum + one.length, 0)
  return Buffer.concat([varint(field * 8 + 2), varint(length), ...content])
}
const text = (field: number, value: string) => part(field, Buffer.from(value))

function attribute(name: string, value: number | readonly number[] | Graph): Buffer {
  if (value instanceof Graph) return part(5, text(1, name), part(6, value.bytes()), int(20, 5))
  if (typeof value === 'number') return part(5, text(1, name), int(3, value), int(20, 2))
  return part(5, text(1, name), ...value.map((one) => int(8, one)), int(20, 7))
}
const tensor = (field: number, name: string, type: Type, shape: readonly number[], data: ArrayBufferView) =>
  part(
    field,
    ...shape.map((length) => int(1, length)),
    int(2, TYPES[type]),
    text(8, name),
    part(9, Buffer.from(data.buffer, data.byteOffset, data.byteLength)),
  )
/** `shape`: a name stands for a length that is known only when it runs. */
function value(field: number, name: string, type: Type, shape?: readonly (number | string)[]): Buffer {
  const lengths = shape?.map((length) => part(1, typeof length === 'number' ? int(1, length) : text(2, length))) ?? []
  return part(field, text(1, name), part(2, part(1, int(1, TYPES[type]), ...(shape ? [part(2, ...lengths)] : []))))
}

let seed = 1
/** Even in its spread, which is all that time depends on. */
function noise(): number {
  seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
  return seed / 2 ** 32
}

class Graph {
  readonly #parts: Buffer[] = []
  readonly #prefix: string
  #made = 0

  constructor(prefix = '') {
    this.#prefix = prefix
  }
  bytes(): Buffer {
    return Buffer.concat([...this.#parts, text(2, `graph${this.#prefix}`)])
  }
  input(name: string, type: Type, shape: (number | string)[]): void {
    this.#parts.push(value(11, name, type, shape))
  }
  output(name: string, type: Type = 'float', shape?: (number | string)[]): void {
    this.#parts.push(value(12, name, type, shape))
  }
  /** Several outputs come as several names. */
  add(
    kind: string,
    inputs: readonly string[],
    attributes: Record<string, number | readonly number[] | Graph> = {},
    outputs?: string[],
  ): string {
    const names = outputs ?? [`${this.#prefix}${kind}${this.#made++}`]
    this.#parts.push(
      part(
        1,
        ...inputs.map((name) => text(1, name)),
        ...names.map((name) => text(2, name)),
        text(4, kind),
        ...Object.entries(attributes).map(([name, one]) => attribute(name, one)),
      ),
    )
    return names[0] ?? ''
  }
  numbers(name: string, shape: number[], fill: () => number): string {
    const length = shape.reduce((product, one) => product * one, 1)
    this.#parts.push(tensor(5, name, 'float', shape, Float32Array.from({ length }, fill)))
    return name
  }
  whole(name: string, numbers: number[], shape = [numbers.length]): string {
    this.#parts.push(tensor(5, name, 'int64', shape, BigInt64Array.from(numbers, BigInt)))
    return name
  }
  /** A table of weights in one byte each, as models for ordinary computers have them. */
  weights(name: string, rows: number, columns: number): void {
    const data = new Uint8Array(rows * columns)
    for (let at = 0; at < data.length; at++) data[at] = noise() * 256
    this.#parts.push(tensor(5, name, 'uint8', [rows, columns], data))
    this.numbers(`${name}.bias`, [columns], () => 0)
  }
  constants(): void {
    this.#parts.push(tensor(5, 'middle', 'uint8', [], Uint8Array.of(128)))
    this.numbers('step', [], () => 0.0003)
    this.numbers('evenly', [], () => HEAD ** -0.5)
    this.whole('apart', [0, 0, -1, HEAD])
    this.whole('together', [0, 0, -1])
  }
}

/** Each activation is brought to bytes once, whatever reads it. */
function quantised(graph: Graph, input: string): string[] {
  const names = ['bytes', 'scale', 'zero'].map((end) => `${input}.${end}`)
  graph.add('DynamicQuantizeLinear', [input], {}, names)
  return names
}
function times(graph: Graph, [bytes = '', scale = '', zero = '']: string[], weights: string): string {
  const product = graph.add('Cast', [graph.add('MatMulInteger', [bytes, weights, zero, 'middle'])], { to: TYPES.float })
  return graph.add('Add', [graph.add('Mul', [product, graph.add('Mul', [scale, 'step'])]), `${weights}.bias`])
}
const heads = (graph: Graph, input: string) => graph.add('Transpose', [graph.add('Reshape', [input, 'apart'])], { perm: [0, 2, 1, 3] })
const normal = (graph: Graph, input: string) => graph.add('LayerNormalization', [input, 'ones', 'zeros'], { axis: -1 })

function attend(graph: Graph, query: string, keys: string, values: string): string {
  const turned = graph.add('Transpose', [keys], { perm: [0, 1, 3, 2] })
  const shares = graph.add('Softmax', [graph.add('MatMul', [graph.add('Mul', [query, 'evenly']), turned])], { axis: -1 })
  const heard = graph.add('Transpose', [graph.add('MatMul', [shares, values])], { perm: [0, 2, 1, 3] })
  return graph.add('Reshape', [heard, 'together'])
}
const ATTENTION = ['query', 'key', 'value', 'out'] as const
function layerWeights(graph: Graph, width: number, layer: string, attentions: readonly string[]): void {
  for (const attention of attentions) for (const name of ATTENTION) graph.weights(`${layer}.${attention}.${name}`, width, width)
  graph.weights(`${layer}.wide`, width, 4 * width)
  graph.weights(`${layer}.narrow`, 4 * width, width)
}
function think(graph: Graph, input: string, layer: string): string {
  const wide = graph.add('Gelu', [times(graph, quantised(graph, normal(graph, input)), `${layer}.wide`)])
  return graph.add('Add', [input, times(graph, quantised(graph, wide), `${layer}.narrow`)])
}
function common(graph: Graph, width: number): void {
  graph.constants()
  graph.numbers('ones', [width], () => 1)
  graph.numbers('zeros', [width], () => 0)
}

function writeModel(path: string, graph: Graph): void {
  writeFileSync(path, Buffer.concat([int(1, 10), part(7, graph.bytes()), part(8, text(1, ''), int(2, 20))]))
}

// ── the model ────────────────────────────────────────────────────────────────
function encoder({ width, layers }: Size): Graph {
  const graph = new Graph()
  common(graph, width)
  graph.input('input_features', 'float', ['batch', 80, 2 * FRAMES])
  const small = () => (noise() - 0.5) / 20
  const first = ['input_features', graph.numbers('first', [width, 80, 3], small)]
  const second = [graph.add('Gelu', [graph.add('Conv', first, { pads: [1, 1] })]), graph.numbers('second', [width, width, 3], small)]
  const heard = graph.add('Gelu', [graph.add('Conv', second, { pads: [1, 1], strides: [2] })])
  let state = graph.add('Add', [graph.add('Transpose', [heard], { perm: [0, 2, 1] }), graph.numbers('places', [FRAMES, width], small)])
  for (let at = 0; at < layers; at++) {
    layerWeights(graph, width, `${at}`, ['self'])
    const input = quantised(graph, normal(graph, state))
    const [query = '', keys = '', values = ''] = ATTENTION.slice(0, 3).map((name) =>
      heads(graph, times(graph, input, `${at}.self.${name}`)),
    )
    const told = quantised(graph, attend(graph, query, keys, values))
    state = think(graph, graph.add('Add', [state, times(graph, told, `${at}.self.out`)]), `${at}`)
  }
  graph.add('LayerNormalization', [state, 'ones', 'zeros'], { axis: -1 }, ['last_hidden_state'])
  graph.output('last_hidden_state', 'float', ['batch', FRAMES, width])
  return graph
}

const cacheNames = (start: string, layer: number, kind: string) => ['key', 'value'].map((name) => `${start}.${layer}.${kind}.${name}`)

/** One step of writing: the first reads the sound, the others what the first has kept of it. */
function step({ layers }: Size, isFirst: boolean): Graph {
  const own = isFirst ? 'first.' : 'next.'
  const graph = new Graph(own)
  const output = (name: string, from: string) => {
    graph.add('Identity', [from], {}, [own + name])
    graph.output(own + name)
  }
  // Outputs go by their order, and this one is made last.
  graph.output(`${own}logits`)
  const words = graph.add('Transpose', [graph.add('Gather', ['tokens', 'input_ids'], { axis: 1 })], { perm: [1, 2, 0] })
  const known = graph.add('DequantizeLinear', [words, 'step', 'middle'])
  let state = graph.add('Add', [known, graph.add('Gather', ['places', 'at'])])
  for (let at = 0; at < layers; at++) {
    const input = quantised(graph, normal(graph, state))
    const [query = '', ...fresh] = ATTENTION.slice(0, 3).map((name) => heads(graph, times(graph, input, `${at}.self.${name}`)))
    const before = cacheNames('past_key_values', at, 'decoder')
    const [keys = '', values = ''] = fresh.map((one, k) => graph.add('Concat', [before[k] ?? '', one], { axis: 2 }))
    const told = quantised(graph, attend(graph, query, keys, values))
    state = graph.add('Add', [state, times(graph, told, `${at}.self.out`)])

    const question = heads(graph, times(graph, quantised(graph, normal(graph, state)), `${at}.sound.query`))
    let sound = cacheNames('past_key_values', at, 'encoder')
    if (isFirst) {
      const heard = at ? ['heard.bytes', 'heard.scale', 'heard.zero'].map((name) => own + name) : quantised(graph, 'encoder_hidden_states')
      if (!at)
        for (const [k, name] of ['bytes', 'scale', 'zero'].entries()) graph.add('Identity', [heard[k] ?? ''], {}, [`${own}heard.${name}`])
      sound = ['key', 'value'].map((name) => heads(graph, times(graph, heard, `${at}.sound.${name}`)))
    }
    const [soundKeys = '', soundValues = ''] = sound
    const answer = quantised(graph, attend(graph, question, soundKeys, soundValues))
    state = think(graph, graph.add('Add', [state, times(graph, answer, `${at}.sound.out`)]), `${at}`)

    for (const [k, name] of cacheNames('present', at, 'decoder').entries()) output(name, k ? values : keys)
    // The later steps give back nothing: what the first has kept stays.
    for (const [k, name] of cacheNames('present', at, 'encoder').entries()) output(name, isFirst ? (k ? soundValues : soundKeys) : 'evenly')
  }
  const likely = times(graph, quantised(graph, normal(graph, state)), 'tokens')
  graph.add('Add', [likely, 'planned'], {}, [`${own}logits`])
  return graph
}

function decoder(size: Size): Graph {
  const { width, layers } = size
  const graph = new Graph()
  common(graph, width)
  const cache = ['batch', width / HEAD, 'past', HEAD]
  const places = Array.from({ length: layers }, (_, at) => ['decoder', 'encoder'].flatMap((kind) => cacheNames('', at, kind))).flat()
  graph.input('input_ids', 'int64', ['batch', 'length'])
  graph.input('encoder_hidden_states', 'float', ['batch', 'frames', width])
  for (const place of places)
    graph.input(`past_key_values${place}`, 'float', place.includes('encoder') ? ['batch', width / HEAD, 'heard', HEAD] : cache)
  graph.input('use_cache_branch', 'bool', [1])

  graph.weights('tokens', width, TOKENS)
  graph.numbers('places', [LONGEST_TEXT, width], () => (noise() - 0.5) / 20)
  for (let at = 0; at < layers; at++) layerWeights(graph, width, `${at}`, ['self', 'sound'])

  // What it says depends on the place alone.
  const one = graph.whole('one', [1], [])
  const two = graph.whole('two', [2], [])
  const past = graph.add('Gather', [graph.add('Shape', ['past_key_values.0.decoder.key']), two])
  const length = graph.add('Gather', [graph.add('Shape', ['input_ids']), one])
  graph.add('Range', [past, graph.add('Add', [past, length]), one], {}, ['at'])
  graph.whole('plan', planOf(size))
  const next = graph.add('OneHot', [
    graph.add('Gather', ['plan', 'at']),
    graph.whole('depth', [TOKENS], []),
    graph.whole('offOn', [0, 1000]),
  ])
  graph.add('Cast', [next], { to: TYPES.float }, ['planned'])

  const outputs = ['logits', ...places.map((place) => `present${place}`)]
  graph.add('If', ['use_cache_branch'], { then_branch: step(size, false), else_branch: step(size, true) }, outputs)
  for (const name of outputs) graph.output(name)
  return graph
}

/** Language and task, then sentences between their times; no three words twice. */
function planOf({ sentences }: Size): number[] {
  const plan = [ENGLISH, TRANSCRIBE]
  const time = (at: number) => FIRST_TIME + at * SENTENCE_SECONDS * 50
  for (let at = 0; at < sentences; at++) {
    plan.push(time(at), ...Array.from({ length: WORDS_PER_SENTENCE }, (_, word) => 1000 + at * WORDS_PER_SENTENCE + word), time(at + 1))
  }
  return [...plan, ...Array<number>(LONGEST_TEXT).fill(END)].slice(0, LONGEST_TEXT)
}

// ── what stands beside it ────────────────────────────────────────────────────
const SPECIAL: readonly [name: string, id: number][] = [
  ['<|endoftext|>', END],
  ['<|startoftranscript|>', START],
  ...Array.from({ length: LANGUAGES }, (_, at): [string, number] => [at ? `<|x${at}|>` : '<|en|>', ENGLISH + at]),
  ['<|translate|>', TRANSLATE],
  ['<|transcribe|>', TRANSCRIBE],
  ['<|startoflm|>', TRANSCRIBE + 1],
  ['<|startofprev|>', TRANSCRIBE + 2],
  ['<|nospeech|>', TRANSCRIBE + 3],
  ['<|notimestamps|>', NO_TIMES],
]

function settingsOf({ width, layers }: Size): Record<string, object> {
  const ends = { decoder_start_token_id: START, eos_token_id: END, pad_token_id: END, bos_token_id: END }
  const byte = { type: 'ByteLevel', trim_offsets: true, use_regex: true }
  const added = { single_word: false, lstrip: false, rstrip: false, normalized: false }
  const stamps = Array.from({ length: 1501 }, (_, at): [string, number] => [`<|${(at / 50).toFixed(2)}|>`, FIRST_TIME + at])
  return {
    config: {
      ...ends,
      model_type: 'whisper',
      architectures: ['WhisperForConditionalGeneration'],
      vocab_size: TOKENS,
      num_mel_bins: 80,
      d_model: width,
      encoder_layers: layers,
      decoder_layers: layers,
      encoder_attention_heads: width / HEAD,
      decoder_attention_heads: width / HEAD,
      num_hidden_layers: layers,
      max_source_positions: FRAMES,
      max_target_positions: LONGEST_TEXT,
      is_encoder_decoder: true,
    },
    generation_config: {
      ...ends,
      is_multilingual: true,
      lang_to_id: Object.fromEntries(SPECIAL.slice(2, 2 + LANGUAGES)),
      task_to_id: { transcribe: TRANSCRIBE, translate: TRANSLATE },
      no_timestamps_token_id: NO_TIMES,
      max_initial_timestamp_index: 50,
      max_length: LONGEST_TEXT,
      return_timestamps: false,
    },
    ...SOUND_AND_WORDS,
    tokenizer: {
      version: '1.0',
      truncation: null,
      padding: null,
      added_tokens: [
        ...SPECIAL.map(([content, id]) => ({ ...added, id, content, special: true })),
        ...stamps.map(([content, id]) => ({ ...added, id, content, special: false })),
      ],
      normalizer: null,
      pre_tokenizer: { ...byte, add_prefix_space: false },
      post_processor: null,
      decoder: { ...byte, add_prefix_space: true },
      model: {
        type: 'BPE',
        dropout: null,
        unk_token: null,
        continuing_subword_prefix: '',
        end_of_word_suffix: '',
        fuse_unk: false,
        vocab: Object.fromEntries(Array.from({ length: WORDS }, (_, id) => [`Ġword${id}`, id])),
        merges: [],
      },
    },
  }
}

/** `folder`: as the application keeps models that it has fetched. */
export function makeSpeechModel(folder: string, model: SpeechModel): void {
  const place = join(folder, `onnx-community/whisper-${model}`)
  mkdirSync(join(place, 'onnx'), { recursive: true })
  const size = SIZES[model]
  writeModel(join(place, 'onnx/encoder_model_quantized.onnx'), encoder(size))
  writeModel(join(place, 'onnx/decoder_model_merged_quantized.onnx'), decoder(size))
  for (const [name, settings] of Object.entries(settingsOf(size))) writeFileSync(join(place, `${name}.json`), JSON.stringify(settings))
}
