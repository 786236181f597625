// Writes tiny language models: one layer of weights that are zero, so that only the token tables carry anything.
import { writeFileSync } from 'node:fs'

/** A list that repeats its last piece for ever ends in `{ loop: true }`. */
export type Piece = string | { loop: true }

// ── the file format ──────────────────────────────────────────────────────────
const TYPES = { u32: 4, i32: 5, f32: 6, bool: 7, str: 8 } as const
type Type = keyof typeof TYPES
const LIST = 9
type Value = number | string | boolean
type Setting = [type: Type, value: Value | readonly Value[]]
type Tensor = [name: string, shape: number[], values: Float32Array]

function number(method: 'writeUInt32LE' | 'writeInt32LE' | 'writeFloatLE', value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes[method](value)
  return bytes
}
const u32 = (value: number) => number('writeUInt32LE', value)
function u64(value: number): Buffer {
  const bytes = Buffer.alloc(8)
  bytes.writeBigUInt64LE(BigInt(value))
  return bytes
}
const text = (value: string) => Buffer.concat([u64(Buffer.byteLength(value)), Buffer.from(value)])
function single(type: Type, value: Value): Buffer {
  if (type === 'str') return text(String(value))
  if (type === 'bool') return Buffer.from([value ? 1 : 0])
  if (type === 'u32') return u32(Number(value))
  return number(type === 'i32' ? 'writeInt32LE' : 'writeFloatLE', Number(value))
}
function setting(key: string, [type, value]: Setting): Buffer {
  if (!Array.isArray(value)) return Buffer.concat([text(key), u32(TYPES[type]), single(type, value as Value)])
  return Buffer.concat([text(key), u32(LIST), u32(TYPES[type]), u64(value.length), ...value.map((one) => single(type, one))])
}
const padding = (length: number) => Buffer.alloc((32 - (length % 32)) % 32)

function writeModel(path: string, settings: Record<string, Setting>, tensors: Tensor[]): void {
  const keys = Object.entries(settings).map(([key, value]) => setting(key, value))
  const places: Buffer[] = []
  const data: Buffer[] = []
  let offset = 0
  for (const [name, shape, values] of tensors) {
    places.push(text(name), u32(shape.length), ...shape.map(u64), u32(0), u64(offset))
    const bytes = Buffer.from(values.buffer)
    data.push(bytes, padding(bytes.length))
    offset += bytes.length + padding(bytes.length).length
  }
  const head = Buffer.concat([Buffer.from('GGUF'), u32(3), u64(tensors.length), u64(keys.length), ...keys, ...places])
  writeFileSync(path, Buffer.concat([head, padding(head.length), ...data]))
}

const floats = (length: number, value = 0) => new Float32Array(length).fill(value)
const listOf = (type: Type, values: readonly Value[]): Setting => [type, values]

// ── a model that answers ─────────────────────────────────────────────────────
const TEMPLATE =
  "{% for message in messages %}{{'<|im_start|>' + message['role'] + '\n' + message['content'] + '<|im_end|>' + '\n'}}{% endfor %}" +
  "{% if add_generation_prompt %}{{ '<|im_start|>assistant\n' }}{% endif %}"
const NORMAL = 1
const UNKNOWN = 2
const CONTROL = 3
const BYTE = 6

/** Answers every prompt with the first text, and with a later one where a grammar forbids the first. '▁' stands for a blank. */
export function chatModel(path: string, texts: Piece[][], contextLength = 16_384): void {
  const tokens = ['<unk>', '<s>', '</s>', '<|im_start|>', '<|im_end|>']
  const types = [UNKNOWN, CONTROL, CONTROL, CONTROL, CONTROL]
  const add = (token: string, type: number) => {
    tokens.push(token)
    types.push(type)
  }
  for (let byte = 0; byte < 256; byte++) add(`<0x${byte.toString(16).toUpperCase().padStart(2, '0')}>`, BYTE)
  for (let code = 33; code < 127; code++) add(String.fromCharCode(code), NORMAL)
  add('▁', NORMAL)
  const plain = tokens.length
  const answers = texts.map((pieces) => pieces.filter((piece) => typeof piece === 'string'))
  for (const piece of answers.flat()) if (!tokens.includes(piece)) add(piece, NORMAL)

  const count = tokens.length
  const width = Math.ceil(count / 64) * 64
  const input = floats(width * count)
  const output = floats(width * count)
  for (let at = 0; at < count; at++) input[at * width + at] = 1
  const follow = (before: string, after: string, weight = 1) => {
    output[tokens.indexOf(after) * width + tokens.indexOf(before)] = weight
  }
  for (const [which, pieces] of answers.entries()) {
    const repeats = typeof texts[which]?.at(-1) === 'object'
    // The line break that ends the prompt starts the answer.
    follow('<0x0A>', pieces[0] ?? '', 1 - which * 0.4)
    for (const [at, piece] of pieces.entries()) follow(piece, pieces[at + 1] ?? (repeats ? piece : '<|im_end|>'))
  }
  const square = () => floats(width * width)
  writeModel(
    path,
    {
      'general.architecture': ['str', 'llama'],
      'general.name': ['str', 'test chat'],
      'llama.context_length': ['u32', contextLength],
      'llama.embedding_length': ['u32', width],
      'llama.block_count': ['u32', 1],
      'llama.feed_forward_length': ['u32', 32],
      'llama.attention.head_count': ['u32', width / 64],
      'llama.attention.head_count_kv': ['u32', 1],
      'llama.rope.dimension_count': ['u32', 64],
      'llama.attention.layer_norm_rms_epsilon': ['f32', 1e-5],
      'tokenizer.ggml.model': ['str', 'llama'],
      'tokenizer.ggml.tokens': listOf('str', tokens),
      'tokenizer.ggml.scores': listOf(
        'f32',
        tokens.map((_, at) => (at < plain ? -10 : -1)),
      ),
      'tokenizer.ggml.token_type': listOf('i32', types),
      'tokenizer.ggml.bos_token_id': ['u32', 1],
      'tokenizer.ggml.eos_token_id': ['u32', 4],
      'tokenizer.ggml.unknown_token_id': ['u32', 0],
      'tokenizer.ggml.add_bos_token': ['bool', false],
      'tokenizer.ggml.add_space_prefix': ['bool', false],
      'tokenizer.chat_template': ['str', TEMPLATE],
    },
    [
      ['token_embd.weight', [width, count], input],
      ['output_norm.weight', [width], floats(width, 1)],
      ['output.weight', [width, count], output],
      ['blk.0.attn_norm.weight', [width], floats(width, 1)],
      ['blk.0.attn_q.weight', [width, width], square()],
      ['blk.0.attn_k.weight', [width, 64], floats(width * 64)],
      ['blk.0.attn_v.weight', [width, 64], floats(width * 64)],
      ['blk.0.attn_output.weight', [width, width], square()],
      ['blk.0.ffn_norm.weight', [width], floats(width, 1)],
      ['blk.0.ffn_gate.weight', [width, 32], floats(width * 32)],
      ['blk.0.ffn_up.weight', [width, 32], floats(width * 32)],
      ['blk.0.ffn_down.weight', [32, width], floats(width * 32)],
    ],
  )
}

// ── a model of meanings ──────────────────────────────────────────────────────
const WIDTH = 64
const LETTERS = 'abcdefghijklmnopqrstuvwxyz0123456789'
const SILENT = [...'.,:;!?-_()/\'"', 'search', 'query', 'document', 'the', 'a', 'of', 'for', 'is', 'my', 'our']

/** Words of one group have one meaning; other words are read letter by letter and weigh little. */
export function embedModel(path: string, groups: string[][]): void {
  const vectors = new Map<string, Float32Array>()
  for (const special of ['[PAD]', '[UNK]', '[CLS]', '[SEP]', '[MASK]']) vectors.set(special, floats(WIDTH))
  let seed = 7
  const vector = (scale: number) =>
    Float32Array.from({ length: WIDTH }, () => {
      seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31
      return scale * (seed / 2 ** 30 - 1)
    })
  for (const letter of LETTERS) {
    const meaning = vector(0.2)
    vectors.set(`▁${letter}`, meaning).set(letter, meaning)
  }
  for (const word of SILENT) vectors.set(`▁${word}`, floats(WIDTH))
  for (const group of groups) {
    const meaning = vector(4)
    for (const word of group) vectors.set(`▁${word}`, meaning)
  }
  const tokens = [...vectors.keys()]
  const table = floats(tokens.length * WIDTH)
  for (const [at, meaning] of [...vectors.values()].entries()) table.set(meaning, at * WIDTH)
  const weights = (name: string, inner: number, outer: number): Tensor => [`blk.0.${name}.weight`, [inner, outer], floats(inner * outer)]
  const norm = (name: string): Tensor[] => [
    [`${name}.weight`, [WIDTH], floats(WIDTH, 1)],
    [`${name}.bias`, [WIDTH], floats(WIDTH)],
  ]
  writeModel(
    path,
    {
      'general.architecture': ['str', 'nomic-bert'],
      'general.name': ['str', 'test embed'],
      'nomic-bert.context_length': ['u32', 2048],
      'nomic-bert.embedding_length': ['u32', WIDTH],
      'nomic-bert.block_count': ['u32', 1],
      'nomic-bert.feed_forward_length': ['u32', 32],
      'nomic-bert.attention.head_count': ['u32', 1],
      'nomic-bert.attention.layer_norm_epsilon': ['f32', 1e-12],
      'nomic-bert.attention.causal': ['bool', false],
      'nomic-bert.pooling_type': ['u32', 1],
      'nomic-bert.rope.freq_base': ['f32', 1000],
      'tokenizer.ggml.model': ['str', 'bert'],
      'tokenizer.ggml.tokens': listOf('str', tokens),
      'tokenizer.ggml.scores': listOf('f32', Array(tokens.length).fill(-1000)),
      'tokenizer.ggml.token_type': listOf(
        'i32',
        tokens.map((_, at) => (at < 5 ? CONTROL : NORMAL)),
      ),
      'tokenizer.ggml.token_type_count': ['u32', 2],
      'tokenizer.ggml.bos_token_id': ['u32', 2],
      'tokenizer.ggml.cls_token_id': ['u32', 2],
      'tokenizer.ggml.eos_token_id': ['u32', 3],
      // The format's own spelling.
      'tokenizer.ggml.seperator_token_id': ['u32', 3],
      'tokenizer.ggml.unknown_token_id': ['u32', 1],
      'tokenizer.ggml.padding_token_id': ['u32', 0],
      'tokenizer.ggml.mask_token_id': ['u32', 4],
    },
    [
      ['token_embd.weight', [WIDTH, tokens.length], table],
      ['token_types.weight', [WIDTH, 2], floats(2 * WIDTH)],
      ...norm('token_embd_norm'),
      weights('attn_qkv', WIDTH, 3 * WIDTH),
      weights('attn_output', WIDTH, WIDTH),
      ...norm('blk.0.attn_output_norm'),
      weights('ffn_up', WIDTH, 32),
      weights('ffn_gate', WIDTH, 32),
      weights('ffn_down', 32, WIDTH),
      ...norm('blk.0.layer_output_norm'),
    ],
  )
}
