// Hears which language is spoken. Without that the model takes everything for English, and writes other languages as a bad translation.
import type { AutomaticSpeechRecognitionPipeline } from '@huggingface/transformers'
import { isObject } from '../../shared/records/common.ts'
import type { Heard } from './listen.ts'

/** Such as "de"; undefined for a model that knows one language. */
export async function hearLanguage(recogniser: AutomaticSpeechRecognitionPipeline, { meaning }: Heard): Promise<string | undefined> {
  const model = recogniser.model as unknown as {
    generation_config: Record<string, unknown>
    (inputs: object): Promise<{ logits: { data: ArrayLike<number> } }>
  }
  const { is_multilingual, lang_to_id, decoder_start_token_id } = model.generation_config
  if (is_multilingual !== true || !isObject(lang_to_id)) return undefined
  const { Tensor } = await import('@huggingface/transformers')
  const decoder_input_ids = new Tensor('int64', BigInt64Array.of(BigInt(Number(decoder_start_token_id))), [1, 1])
  const { logits } = await model({ encoder_outputs: meaning, decoder_input_ids })
  // The model's first word is the language.
  const likely = Object.entries(lang_to_id).map(([token, id]) => ({ token, weight: logits.data[Number(id)] ?? Number.NEGATIVE_INFINITY }))
  return likely.sort((a, b) => b.weight - a.weight)[0]?.token.slice(2, -2)
}
