// Sends one request where its model field says, and keeps what we promise about AI on the way: nothing leaves a computer
// that is set to answer itself without a yes, and every answer says who gave it.
import type { AiEngine } from '../../../shared/ai/events.ts'
import { type AiFeature, featureForPurpose } from '../../../shared/ai/features.ts'
import { type AiMessage, type AiRequest, replyText } from '../../../shared/ai/messages.ts'
import type { PreferredKey } from '../../../shared/records/settings.ts'
import {
  flattenRequest,
  getLocalRuntime,
  LocalUnsupportedError,
  localContractOf,
  localUnusableKind,
  localUnusableReason,
  runLocal,
} from '../device/index.ts'
import { isContentWriting, reviewOutput, suppliedText } from '../review/index.ts'
import { LOCAL_LABEL_COPY, percent } from './gates.ts'
import { localOnlyActive, maybeGranted, withCloudGrant } from './grants.ts'
import { LocalMessageStream } from './messageStream.ts'
import {
  keyRefusalNote,
  LocalUnavailableError,
  labelOf,
  NO_ANTHROPIC_KEY,
  NO_CLOUD_SET_UP,
  NOT_SET_UP,
  PROVIDER_NAME,
  unusableMessage,
} from './refusals.ts'
import {
  consentModel,
  currentLocalPolicy,
  effectiveGate,
  isLocalTag,
  keyOfProvider,
  parseRoute,
  providerChoice,
  providerClient,
  purposeOfModel,
  type Route,
} from './routing.ts'
import { answered, askConsent, emitGrounding, notice, noticeOnce } from './sinks.ts'
import type { AiClient, AiStream, CallOptions } from './types.ts'

type Cloud = AiClient | null

const engineOf = (client: AiClient): AiEngine => (client === providerClient('openai', null) ? 'openai' : 'anthropic')

/** Tells the user about specifics that a cloud answer invented. The answer stays as it came. */
export function observeGrounding(body: AiRequest, message: AiMessage, purpose = 'generic'): AiMessage {
  try {
    const { system, turns } = flattenRequest(body)
    const text = isContentWriting(system) ? replyText(message) : ''
    if (!text) return message
    const supplied = suppliedText(system, turns)
    const review = reviewOutput(text, supplied, false)
    emitGrounding({ ...review, feature: featureForPurpose(purpose), path: 'cloud', original: text, supplied, applied: false })
  } catch {
    // A request with pictures or tools has no plain text to compare with.
  }
  return message
}

// ── this device ──────────────────────────────────────────────────────────────

/** Asks the user whether this one request may leave the computer. null: no. */
export async function cloudForThisRequest(
  body: AiRequest,
  { signal, isExtra }: CallOptions,
  feature: AiFeature,
  reason: string,
  model: string,
): Promise<AiMessage | null> {
  if (isExtra) return null
  const provider = (['anthropic', 'openai'] as const).find((key) => providerClient(key, null))
  const where = provider ? ` It would go to ${PROVIDER_NAME[provider]}.` : ''
  if (!(await askConsent(feature, reason + where, provider !== undefined))) return null
  // The key may have been removed while the question stood.
  const client = provider && providerClient(provider, null)
  if (!client) throw new LocalUnavailableError(feature, NO_CLOUD_SET_UP)
  signal?.throwIfAborted()
  const real = { ...body, model }
  const message = await withCloudGrant({ reason: 'consent', feature }, () => client.messages.create(real, { signal }))
  const purpose = purposeOfModel(body.model)
  answered(purpose, engineOf(client), model)
  return observeGrounding(real, message, purpose)
}

const hasCloud = (): boolean => (['anthropic', 'openai'] as const).some((key) => providerClient(key, null))
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
const noting = (listener: (piece: string) => void, note: () => void) => (piece: string) => {
  note()
  listener(piece)
}

interface LocalCall {
  /** The cloud model that a yes of the user would bring. */
  model?: string
  /** This call stands in for the cloud already. */
  noCloud?: boolean
}

export async function serveLocal(body: AiRequest, options: CallOptions, { model, noCloud }: LocalCall = {}): Promise<AiMessage> {
  const purpose = purposeOfModel(body.model)
  const feature = featureForPurpose(purpose)
  const label = labelOf(feature)
  const { gate, localPassRate, cloudPassRate } = effectiveGate(purpose)
  const askCloud = (reason: string) => cloudForThisRequest(body, options, feature, reason, model ?? consentModel(purpose))

  if (gate === 'cloud-only') {
    if (noCloud) throw new LocalUnavailableError(feature, `${label} cannot run on the on-device model.`)
    const measured = localPassRate !== null && cloudPassRate !== null
    const reason = `${label} is not run on the on-device model: ${
      measured
        ? `in our tests it passed ${percent(localPassRate)} of tasks locally against ${percent(cloudPassRate)} on cloud AI.`
        : 'it has not been shown to work there in our tests.'
    }`
    const message = await askCloud(reason)
    if (message) return message
    throw new LocalUnavailableError(
      feature,
      `${reason} Nothing was sent anywhere. To use it, choose "Use cloud for this request" when asked, or route ${label} to a cloud provider in Settings → AI.`,
    )
  }

  const runtime = getLocalRuntime()
  let message: AiMessage
  let spoke = false
  const onText = options.onText && noting(options.onText, () => (spoke = true))
  try {
    message = await runLocal(runtime, body, { ...options, onText })
  } catch (error) {
    if (noCloud) throw error
    if (!(error instanceof LocalUnsupportedError)) {
      // Half an answer of one model is never finished by another, and nobody is asked about what runs by itself.
      const mayAsk = runtime.installed() && hasCloud() && !spoke && !options.signal?.aborted && feature !== 'background'
      const instead = mayAsk ? await askCloud(`${label} could not run on this device. ${messageOf(error)}`) : null
      if (instead) return instead
      throw error
    }
    const instead = await askCloud(error.message)
    if (instead) return instead
    throw new LocalUnavailableError(feature, `${error.message} Nothing was sent anywhere.`)
  }
  if (gate === 'labelled') noticeOnce(feature, `${label} ran on the on-device model. ${LOCAL_LABEL_COPY}`)
  answered(purpose, 'local', runtime.modelLabel())

  const problem = localUnusableReason(message)
  if (problem === null) return message
  const kind = localUnusableKind(message)
  if (currentLocalPolicy() === 'local-first' && !options.onText && !noCloud && feature !== 'background') {
    const reason = {
      'too-long': `${label} was more than the on-device model can read at once.`,
      'out-of-room': `The on-device model ran out of room before it finished the answer for ${label}.`,
      shape: `The on-device model's answer for ${label} did not come out in a usable shape.`,
    }[kind ?? 'shape']
    const instead = await askCloud(reason)
    if (instead) return instead
  }
  const promised = localContractOf(message)
  if (promised === null) return message
  console.warn(`[local-ai] ${purpose}: unusable structured reply (${kind ?? 'shape'}): ${problem}`)
  throw new LocalUnavailableError(feature, unusableMessage(promised, kind, label))
}

/** For features that are no questions to a model, such as making pictures. */
export async function askCloudForNonLocalFeature(
  feature: AiFeature,
  service: string,
  cloudAvailable: boolean,
): Promise<'not-local' | 'allowed' | 'declined'> {
  if (!localOnlyActive()) return 'not-local'
  const reason = `${labelOf(feature)} has no on-device model: this request would go to ${service}.`
  return (await askConsent(feature, reason, cloudAvailable)) ? 'allowed' : 'declined'
}

// ── the user's own keys ──────────────────────────────────────────────────────

/** When the user's own key is refused, this device answers and says so. Any other fault stays the provider's own. */
export async function withKeyRefusalFallback(
  body: AiRequest,
  options: CallOptions,
  run: () => Promise<AiMessage>,
  purpose: string,
  key: PreferredKey | null,
): Promise<AiMessage> {
  try {
    return await run()
  } catch (error) {
    const note = key && !options.signal?.aborted ? keyRefusalNote(error, key) : null
    if (!note || !getLocalRuntime().installed()) throw error
    let message: AiMessage
    try {
      message = await serveLocal({ ...body, model: `local:${purpose}` }, options, { model: body.model, noCloud: true })
    } catch {
      throw error
    }
    notice(featureForPurpose(purpose), `${note}, so this was answered by the on-device AI.`, 'keys')
    return message
  }
}

/** Where a request without a tag goes. */
const plainTarget = (cloud: Cloud): Cloud => (providerChoice() === 'openai' ? providerClient('openai', null) : cloud)

export async function dispatch(body: AiRequest, cloud: Cloud, options: CallOptions = {}): Promise<AiMessage> {
  const { signal } = options
  const model = typeof body.model === 'string' ? body.model : ''
  if (isLocalTag(model)) return serveLocal(body, options)

  const route = parseRoute(model)
  if (route) {
    const client = providerClient(route.provider, cloud)
    if (!client) throw new Error(NOT_SET_UP[route.provider])
    const real = { ...body, model: route.model }
    const run = async () => {
      const message = await maybeGranted(featureForPurpose(route.purpose), () => client.messages.create(real, { signal }))
      answered(route.purpose, engineOf(client), route.model)
      return observeGrounding(real, message, route.purpose)
    }
    return withKeyRefusalFallback(real, options, run, route.purpose, keyOfProvider(route.provider))
  }
  if (localOnlyActive()) return serveLocal({ ...body, model: 'local:generic' }, options, { model })
  const target = plainTarget(cloud)
  if (!target) throw new Error(providerChoice() === 'openai' ? NOT_SET_UP.openai : NO_ANTHROPIC_KEY)
  const message = await target.messages.create(body, { signal })
  answered('generic', engineOf(target), model)
  return observeGrounding(body, message)
}

function routedStream(client: AiClient, route: Route, body: AiRequest): AiStream {
  const real = { ...body, model: route.model }
  return new LocalMessageStream(async (signal, onText) => {
    let spoke = false
    const run = async () => {
      const stream = maybeGranted(featureForPurpose(route.purpose), () => client.messages.stream(real))
      stream.on('text', (piece) => {
        spoke = true
        onText(piece)
      })
      if (signal.aborted) stream.abort()
      else signal.addEventListener('abort', () => stream.abort(), { once: true })
      const message = await stream.finalMessage()
      answered(route.purpose, engineOf(client), route.model)
      return observeGrounding(real, message, route.purpose)
    }
    const key = keyOfProvider(route.provider)
    try {
      return await run()
    } catch (error) {
      // Half an answer of one model is never finished by another.
      if (spoke) throw error
      return withKeyRefusalFallback(real, { signal, onText }, () => Promise.reject(error), route.purpose, key)
    }
  })
}

export function streamed(body: AiRequest, cloud: Cloud): AiStream {
  const route = parseRoute(body.model)
  const client = route && providerClient(route.provider, cloud)
  if (client) return routedStream(client, route, body)
  const target = route || isLocalTag(body.model) || localOnlyActive() ? null : plainTarget(cloud)
  return target?.messages.stream(body) ?? new LocalMessageStream((signal, onText) => dispatch(body, cloud, { signal, onText }))
}
