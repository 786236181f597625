// A tiny speech model: it hears the same words in every half minute of sound. Its two graphs stand beside this file; what tells the
// library how to read them is made here.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export const WHISPER_WORDS = 'please send the report on friday'

const SPECIAL = [
  '<|endoftext|>',
  '<|startoftranscript|>',
  '<|en|>',
  '<|translate|>',
  '<|transcribe|>',
  '<|startofprev|>',
  '<|nospeech|>',
  '<|notimestamps|>',
]
const letters = Array.from({ length: 94 }, (_, at) => String.fromCharCode(33 + at))
const words = [...letters, 'Ġ', ...WHISPER_WORDS.split(' ').map((word) => `Ġ${word}`)]
const idOf = (special: string) => words.length + SPECIAL.indexOf(special)
const firstTime = words.length + SPECIAL.length
const times = Array.from({ length: 1501 }, (_, at) => `<|${(at / 50).toFixed(2)}|>`)

const end = idOf('<|endoftext|>')
const ends = { decoder_start_token_id: idOf('<|startoftranscript|>'), eos_token_id: end, pad_token_id: end, bos_token_id: end }
const byte = { type: 'ByteLevel', trim_offsets: true, use_regex: true }
const added = { single_word: false, lstrip: false, rstrip: false, normalized: false }
const endText = { bos_token: '<|endoftext|>', eos_token: '<|endoftext|>', unk_token: '<|endoftext|>', pad_token: '<|endoftext|>' }
/** The same for speech models of every size. */
export const SOUND_AND_WORDS = {
  preprocessor_config: {
    feature_extractor_type: 'WhisperFeatureExtractor',
    processor_class: 'WhisperProcessor',
    feature_size: 80,
    chunk_length: 30,
    hop_length: 160,
    n_fft: 400,
    n_samples: 480_000,
    nb_max_frames: 3000,
    sampling_rate: 16_000,
    padding_value: 0,
    padding_side: 'right',
    return_attention_mask: false,
  },
  tokenizer_config: {
    ...endText,
    tokenizer_class: 'WhisperTokenizer',
    processor_class: 'WhisperProcessor',
    model_max_length: 448,
    clean_up_tokenization_spaces: false,
  },
}
const SETTINGS: Record<string, object> = {
  config: {
    ...ends,
    model_type: 'whisper',
    architectures: ['WhisperForConditionalGeneration'],
    vocab_size: firstTime + times.length,
    num_mel_bins: 80,
    d_model: 1,
    encoder_layers: 1,
    decoder_layers: 1,
    encoder_attention_heads: 1,
    decoder_attention_heads: 1,
    num_hidden_layers: 1,
    max_source_positions: 1500,
    max_target_positions: 448,
    is_encoder_decoder: true,
  },
  generation_config: {
    ...ends,
    is_multilingual: false,
    no_timestamps_token_id: idOf('<|notimestamps|>'),
    max_initial_timestamp_index: 50,
    max_length: 448,
    return_timestamps: false,
  },
  ...SOUND_AND_WORDS,
  tokenizer: {
    version: '1.0',
    truncation: null,
    padding: null,
    added_tokens: [
      ...SPECIAL.map((content) => ({ ...added, id: idOf(content), content, special: true })),
      ...times.map((content, at) => ({ ...added, id: firstTime + at, content, special: false })),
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
      vocab: Object.fromEntries(words.map((word, id) => [word, id])),
      merges: [],
    },
  },
}

/** What a server of models has at this address, or null. */
export function speechModelFile(address: string): Buffer | null {
  const name = /\/resolve\/main\/(.*)$/.exec(address)?.[1] ?? ''
  const graph = /^onnx\/(encoder|decoder)_model/.exec(name)?.[1]
  // The folder of the sources: tests may run bundled.
  if (graph) return readFileSync(join(process.cwd(), 'main/ai/device/testModels', `${graph}.onnx`))
  const settings = SETTINGS[name.replace(/\.json$/, '')]
  return settings ? Buffer.from(JSON.stringify(settings)) : null
}
