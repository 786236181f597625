// What a model makes of a sound. That is most of its work, so it is done once for the language and for the words.
import type { AutomaticSpeechRecognitionPipeline, Tensor } from '@huggingface/transformers'
import { hearSound } from './features.ts'

export interface Heard {
  sound: Tensor
  /** The model's own reading of it. */
  meaning: Tensor
}
interface Model {
  sessions: { model: { run(inputs: object): Promise<{ last_hidden_state: never }> } }
  /** What it takes over into the writing of words. */
  forward_params: string[]
}

/** Of half a minute at most. */
export async function listen(recogniser: AutomaticSpeechRecognitionPipeline, samples: Float32Array): Promise<Heard> {
  const sound = await hearSound(recogniser, samples)
  const model = recogniser.model as unknown as Model
  if (!model.forward_params.includes('encoder_outputs')) model.forward_params.push('encoder_outputs')
  const { last_hidden_state } = await model.sessions.model.run({ input_features: (sound as unknown as { ort_tensor: object }).ort_tensor })
  const { Tensor } = await import('@huggingface/transformers')
  return { sound, meaning: new Tensor(last_hidden_state) }
}
