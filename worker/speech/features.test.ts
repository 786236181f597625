/*
 * Compares hearSound, which measures a short piece and fills up the rest, with the extractor's
 * measurement of the full half minute. Both use the same extractor, so a difference comes from the
 * filling.
 */
import { type AutomaticSpeechRecognitionPipeline, WhisperFeatureExtractor } from '@huggingface/transformers'
import { expect, test } from 'vitest'
import { hearSound } from './features.ts'

const measure = new WhisperFeatureExtractor({
  feature_size: 80,
  chunk_length: 30,
  hop_length: 160,
  n_fft: 400,
  n_samples: 480_000,
  nb_max_frames: 3000,
  sampling_rate: 16_000,
})
/**
 * hearSound reads nothing else of the recogniser.
 */
const recogniser = { processor: { feature_extractor: measure } } as unknown as AutomaticSpeechRecognitionPipeline

test.each([
  ['a short piece', 20_480, 0.2],
  ['a piece that ends within a frame', 7777, 0.9],
  ['silence', 16_000, 0],
  ['nearly half a minute', 479_000, 0.2],
])('%s is heard as the whole measurement hears it', async (_, length, volume) => {
  const samples = Float32Array.from({ length }, (_, at) => volume * Math.sin(at / 9 + Math.sin(at / 700)))
  const { input_features } = await measure._call(samples)
  const heard = await hearSound(recogniser, samples)
  expect(heard.dims).toEqual(input_features.dims)
  const whole = input_features.data as Float32Array
  // The largest single difference counts, so one misplaced band cannot vanish in an average.
  const furthest = (heard.data as Float32Array).reduce((most, value, at) => Math.max(most, Math.abs(value - (whole[at] ?? 9))), 0)
  expect(furthest).toBeLessThan(1e-5)
})
