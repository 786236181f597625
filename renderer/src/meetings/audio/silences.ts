// Cuts sound where nobody speaks, and tells a transcript from what a model says of silence.
export interface SampleRange {
  start: number
  /** Not part of it. */
  end: number
}
interface SplitOptions {
  silenceRms?: number
  minSilenceSec?: number
  minChunkSec?: number
  maxChunkSec?: number
  frameSec?: number
}

export function loudness(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return samples.length ? Math.sqrt(sum / samples.length) : 0
}

/** The stretches with sound, each up to its last loud frame. */
function voicedRanges(levels: readonly number[], frame: number, length: number, silenceRms: number, silentFrames: number): SampleRange[] {
  const ranges: SampleRange[] = []
  let open: SampleRange | null = null
  let silent = 0
  levels.forEach((level, at) => {
    if (level >= silenceRms) {
      const end = Math.min(length, (at + 1) * frame)
      if (open) open.end = end
      else {
        open = { start: at * frame, end }
        ranges.push(open)
      }
      silent = 0
    } else if (open && ++silent >= silentFrames) open = null
  })
  return ranges
}

export function splitAtSilences(
  samples: Float32Array,
  rate: number,
  { silenceRms = 0.01, minSilenceSec = 0.25, minChunkSec = 1.5, maxChunkSec = 12, frameSec = 0.05 }: SplitOptions = {},
): SampleRange[] {
  const { length } = samples
  if (!length) return []
  const frame = Math.max(1, Math.round(frameSec * rate))
  const levels = Array.from({ length: Math.ceil(length / frame) }, (_, at) => loudness(samples.subarray(at * frame, (at + 1) * frame)))
  const silentFrames = Math.max(1, Math.round(Math.max(1, Math.round(minSilenceSec * rate)) / frame))
  const voiced = voicedRanges(levels, frame, length, silenceRms, silentFrames)
  if (!voiced.length) return [{ start: 0, end: length }]

  const [least, most] = [minChunkSec * rate, maxChunkSec * rate]
  const merged: SampleRange[] = []
  for (const range of voiced) {
    const last = merged.at(-1)
    if (last && (range.end - range.start < least || last.end - last.start < least)) last.end = range.end
    else merged.push({ ...range })
  }
  const halve = ({ start, end }: SampleRange): SampleRange[] => {
    if (end - start <= most) return [{ start, end }]
    let quietest = -1
    const from = Math.ceil((start + (end - start) * 0.4) / frame)
    const to = Math.floor((start + (end - start) * 0.9) / frame)
    for (let at = from; at <= to; at++) {
      if (quietest < 0 || (levels[at] ?? 0) < (levels[quietest] ?? 0)) quietest = at
    }
    const cut = Math.round(Math.min(end - least, Math.max(start + least, quietest * frame)))
    if (cut <= start || cut >= end) return [{ start, end }]
    return [...halve({ start, end: cut }), ...halve({ start: cut, end })]
  }
  return merged.flatMap(halve)
}

/** What the models say when they hear nothing. */
const OF_SILENCE = /\b(?:thanks? for watching|thank you|thanks|you)\b/gi
const MARKS = /\[[^\]]*\]|\([^)]*\)|\*[^*]*\*|♪+/g

export function isPlausible(transcript: string, seconds: number): boolean {
  const said = transcript.replace(MARKS, ' ')
  if (!/[\p{L}\p{N}]/u.test(said.replace(OF_SILENCE, ' '))) return false
  const words = new Set(said.toLowerCase().match(/[\p{L}\p{N}']+/gu))
  // Scripts without blanks write a whole sentence as one word.
  const hasBlanks = !/[\u3040-\u30ff\u3400-\u9fff\u0e00-\u0e7f]/.test(said)
  return seconds < 15 || !hasBlanks || words.size > 3
}
/** Quieter recordings hold nothing to recover. */
export const LEAST_LOUDNESS = 0.003
