// Fetches models. A stop loses nothing: the next download goes on where this one ended. Nothing counts as a model before its
// checksum is the one that the program knows.
import { type FileHandle, mkdir, open, rm } from 'node:fs/promises'
import type { ModelDownloadProgress } from '../../../shared/ai/status.ts'
import type { FetchFile } from './fetchFile.ts'
import { gigabytes, hashFile, install, isInstalled, pathsOf, SPARE_BYTES, sizeOf } from './files.ts'
import { modelAddress } from './folders.ts'
import { expectedSha, parseModelManifest } from './manifest.ts'
import type { ModelFile } from './tiers.ts'

export interface ModelFileSpec {
  url: string
  file: string
  sizeBytes: number
  sha256: string
}
export type DownloadProgress = Omit<ModelDownloadProgress, 'tierId'>
export interface DownloadTools {
  dir: string
  base: string
  fetch: FetchFile
  /** null: unknown. */
  freeBytes(): Promise<number | null>
  onProgress(progress: DownloadProgress): void
  marginBytes?: number
}
export type FailureReason = 'disk' | 'network' | 'http' | 'checksum' | 'cancelled' | 'manifest'
interface Failure {
  ok: false
  reason: FailureReason
  error: string
}

const REPORT_MS = 250
const CANCELLED = 'Download cancelled.'
const messageOf = (error: unknown): string => {
  if (!(error instanceof Error)) return String(error)
  // The reason of a failed connection stands one level deeper.
  return error.cause instanceof Error && error.cause.message ? error.cause.message : error.message
}
const failure = (reason: FailureReason, error: string): Failure => ({ ok: false, reason, error })

export function serverAnswerMessage(status: number, what: 'model' | 'checksum list'): string {
  if ([403, 404, 410].includes(status)) {
    const thing = what === 'model' ? 'model' : "model's checksum list"
    return `The download server does not have this ${thing} (it answered ${status}), so nothing was downloaded. Your AI keeps working as it is; try again later.`
  }
  if (status >= 500) {
    return `The download server is having trouble (it answered ${status}). Try again in a few minutes; a partial download resumes where it stopped.`
  }
  return `The download server answered ${status}, so the ${what} was not downloaded. Try again later.`
}

/** Asks the server for its checksums first: one that disagrees sends no model. */
export async function resolveDownloads(
  wanted: readonly ModelFile[],
  { base, fetch }: Pick<DownloadTools, 'base' | 'fetch'>,
  signal: AbortSignal,
): Promise<{ ok: true; files: ModelFileSpec[] } | Failure> {
  const files: ModelFileSpec[] = []
  for (const model of wanted) {
    const { file, sizeBytes, sha256 } = model
    const folder = modelAddress(base, model)
    let text: string
    try {
      const answer = await fetch(`${folder}/manifest.sha256`, { signal })
      if (!answer.ok) return failure('manifest', serverAnswerMessage(answer.status, 'checksum list'))
      text = await answer.text()
    } catch (error) {
      if (signal.aborted) return failure('cancelled', CANCELLED)
      return failure('manifest', `Could not reach the download server: ${messageOf(error)}`)
    }
    try {
      files.push({
        url: `${folder}/${file}`,
        file,
        sizeBytes,
        sha256: expectedSha(parseModelManifest(text, 'manifest.sha256'), file, sha256),
      })
    } catch (error) {
      return failure('manifest', `The download was refused: ${messageOf(error)}.`)
    }
  }
  return { ok: true, files }
}

/** One file on its way from the server to the disk. */
class FileDownload {
  readonly #spec: ModelFileSpec
  readonly #tools: DownloadTools
  readonly #signal: AbortSignal
  #held = 0

  constructor(spec: ModelFileSpec, tools: DownloadTools, signal: AbortSignal) {
    this.#spec = spec
    this.#tools = tools
    this.#signal = signal
  }

  #report(state: DownloadProgress['state'], error: string | null = null): void {
    const { file, sizeBytes } = this.#spec
    this.#tools.onProgress({ file, state, receivedBytes: this.#held, totalBytes: sizeBytes, error })
  }
  #fail(reason: FailureReason, error: string): Failure {
    const isCancelled = reason === 'cancelled'
    this.#report(isCancelled ? 'cancelled' : 'error', isCancelled ? null : error)
    return failure(reason, error)
  }
  #broken(fault: unknown, sentence: (why: string) => string): Failure {
    return this.#signal.aborted ? this.#fail('cancelled', CANCELLED) : this.#fail('network', sentence(messageOf(fault)))
  }

  async run(): Promise<{ ok: true; path: string } | Failure> {
    const { dir, freeBytes, marginBytes = SPARE_BYTES } = this.#tools
    const { file, sizeBytes } = this.#spec
    const { model, part } = pathsOf(dir, file)
    await mkdir(dir, { recursive: true })
    if (isInstalled(dir, this.#spec)) {
      this.#held = sizeBytes
      this.#report('done')
      return { ok: true, path: model }
    }
    this.#report('checking')
    this.#held = sizeOf(part) ?? 0
    if (this.#held > sizeBytes) await this.#startAnew(part)
    const free = await freeBytes()
    const missing = sizeBytes - this.#held
    if (free !== null && free < missing + marginBytes) {
      const sizes = `the model needs ${gigabytes(missing)} more plus ${gigabytes(marginBytes)} to spare, and ${gigabytes(free)} is free`
      return this.#fail('disk', `Not enough free disk space: ${sizes}.`)
    }
    if (missing > 0) {
      const problem = await this.#fetch(part)
      if (problem) return problem
    }
    const have = sizeOf(part) ?? 0
    if (have !== sizeBytes) {
      return this.#fail('network', `The download stopped at ${gigabytes(have)} of ${gigabytes(sizeBytes)}. Try again to resume.`)
    }
    return this.#check(part)
  }

  async #startAnew(part: string): Promise<void> {
    await rm(part, { force: true })
    this.#held = 0
  }

  /** null: the server has sent all it wanted to. */
  async #fetch(part: string): Promise<Failure | null> {
    const { url } = this.#spec
    let answer: Response
    try {
      const headers = this.#held > 0 ? { Range: `bytes=${this.#held}-` } : undefined
      answer = await this.#tools.fetch(url, { headers, signal: this.#signal })
    } catch (fault) {
      return this.#broken(fault, (why) => `Could not reach the download server: ${why}`)
    }
    if (answer.status === 416 && this.#held > 0) return null
    if (answer.status !== 200 && answer.status !== 206) {
      await answer.body?.cancel().catch(() => {})
      return this.#fail('http', serverAnswerMessage(answer.status, 'model'))
    }
    // The server sends everything again.
    if (answer.status === 200 && this.#held > 0) await this.#startAnew(part)
    if (!answer.body) return this.#fail('http', 'The download server sent no data.')
    const file = await open(part, this.#held > 0 ? 'a' : 'w')
    try {
      const isTooMuch = await this.#write(answer.body, file)
      if (!isTooMuch) return null
    } catch (fault) {
      return this.#broken(fault, (why) => `The download was interrupted: ${why}. It will resume from ${gigabytes(this.#held)}.`)
    } finally {
      await file.close()
    }
    await this.#startAnew(part)
    return this.#fail('http', 'The server sent more data than the model should contain; the partial file was discarded.')
  }

  /** Whether more came than the model holds. */
  async #write(body: ReadableStream<Uint8Array>, file: FileHandle): Promise<boolean> {
    let reportedAt = performance.now()
    for await (const piece of body as unknown as AsyncIterable<Uint8Array>) {
      if (this.#held + piece.length > this.#spec.sizeBytes) return true
      await file.writeFile(piece)
      this.#held += piece.length
      if (performance.now() - reportedAt <= REPORT_MS) continue
      reportedAt = performance.now()
      this.#report('downloading')
    }
    this.#report('downloading')
    return false
  }

  async #check(part: string): Promise<{ ok: true; path: string } | Failure> {
    const { dir } = this.#tools
    const { file, sha256 } = this.#spec
    this.#report('verifying')
    let found: string
    try {
      found = await hashFile(part, this.#signal)
    } catch (fault) {
      return this.#broken(fault, (why) => `The downloaded file could not be read: ${why}`)
    }
    if (found !== sha256) {
      await this.#startAnew(part)
      const advice = 'so it was deleted and not installed. Try the download again.'
      return this.#fail('checksum', `The downloaded file did not match its published checksum, ${advice}`)
    }
    // A model that was deleted meanwhile must not come back.
    if (this.#signal.aborted) return this.#fail('cancelled', CANCELLED)
    const path = await install(dir, file, sha256)
    this.#report('done')
    return { ok: true, path }
  }
}

export const downloadModel = (spec: ModelFileSpec, tools: DownloadTools, signal: AbortSignal) => new FileDownload(spec, tools, signal).run()

export async function downloadModels(
  models: readonly ModelFile[],
  tools: DownloadTools,
  signal: AbortSignal,
): Promise<{ ok: true; files: string[] } | Failure> {
  const { dir, freeBytes, marginBytes = SPARE_BYTES, onProgress } = tools
  const wanted = models.filter((model) => !isInstalled(dir, model))
  const [first] = wanted
  if (!first) return { ok: true, files: [] }
  const fail = (problem: Failure) => {
    const isCancelled = problem.reason === 'cancelled'
    const state = isCancelled ? 'cancelled' : 'error'
    onProgress({ file: first.file, state, receivedBytes: 0, totalBytes: first.sizeBytes, error: isCancelled ? null : problem.error })
    return problem
  }
  const resolved = await resolveDownloads(wanted, tools, signal)
  if (!resolved.ok) return fail(resolved)

  const held = ({ file, sizeBytes }: ModelFile) => Math.min(sizeBytes, sizeOf(pathsOf(dir, file).part) ?? 0)
  const needed = wanted.reduce((sum, model) => sum + model.sizeBytes - held(model), 0)
  const free = await freeBytes()
  if (free !== null && free < needed + marginBytes) {
    const sizes = `the download needs ${gigabytes(needed)} plus ${gigabytes(marginBytes)} to spare, and ${gigabytes(free)} is free`
    return fail(failure('disk', `Not enough free disk space: ${sizes}. Free some space and try again; nothing was changed.`))
  }
  const files: string[] = []
  for (const spec of resolved.files) {
    const result = await downloadModel(spec, tools, signal)
    if (!result.ok) return result
    files.push(result.path)
  }
  return { ok: true, files }
}
