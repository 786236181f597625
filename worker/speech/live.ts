// The words of a short piece, while somebody still speaks.
import type { AutomaticSpeechRecognitionPipeline, Tensor } from '@huggingface/transformers'
import type { Heard } from './listen.ts'

const SAMPLE_RATE = 16_000
/** Nobody speaks faster. A model that hears noise would write on and on, and hold up the words that follow. */
const MOST_TOKENS_PER_SECOND = 20
const LEAST_TOKENS = 16

/** Without times: for these a model goes over the silence behind the words once more. */
export async function hearWords(
  recogniser: AutomaticSpeechRecognitionPipeline,
  { sound, meaning }: Heard,
  { sampleCount, language }: { sampleCount: number; language: string | undefined },
): Promise<string> {
  const generate = recogniser.model.generate.bind(recogniser.model) as (options: object) => Promise<Tensor>
  const tokens = await generate({
    inputs: sound,
    encoder_outputs: meaning,
    max_new_tokens: LEAST_TOKENS + Math.ceil((sampleCount / SAMPLE_RATE) * MOST_TOKENS_PER_SECOND),
    no_repeat_ngram_size: 3,
    ...(language && { language }),
  })
  const [text = ''] = recogniser.tokenizer.batch_decode(tokens, { skip_special_tokens: true })
  return text.replace(/<\|[\d.]+\|>/g, '').trim()
}
