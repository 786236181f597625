// What a speech model hears: always half a minute. Of a short piece the rest is silence, which is written in instead of being measured:
// that alone would take a tenth of a second.
import type { AutomaticSpeechRecognitionPipeline, Tensor } from '@huggingface/transformers'

interface Extractor {
  config: { hop_length: number; n_fft: number; nb_max_frames: number }
  (samples: Float32Array, options?: { max_length: number }): Promise<{ input_features: Tensor }>
}

export async function hearSound(recogniser: AutomaticSpeechRecognitionPipeline, samples: Float32Array): Promise<Tensor> {
  const measure = recogniser.processor.feature_extractor as unknown as Extractor
  const { hop_length, n_fft, nb_max_frames } = measure.config
  // A frame reaches into its neighbours: the last of these hears nothing but silence.
  const frames = Math.ceil((samples.length + n_fft) / hop_length) + 1
  if (frames >= nb_max_frames) return (await measure(samples)).input_features
  const { data, dims } = (await measure(samples, { max_length: frames * hop_length })).input_features
  const heard = data as Float32Array
  const bands = dims[1] ?? 0
  const whole = new Float32Array(bands * nb_max_frames).fill(heard.at(-1) ?? 0)
  for (let band = 0; band < bands; band++) whole.set(heard.subarray(band * frames, (band + 1) * frames), band * nb_max_frames)
  const { Tensor } = await import('@huggingface/transformers')
  return new Tensor('float32', whole, [1, bands, nb_max_frames])
}
