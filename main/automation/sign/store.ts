// Agreements and their signatures. What people have signed is never changed; a step that is not possible leaves all as it is.
import { createHash } from 'node:crypto'
import {
  type AuditEntry,
  certifiedText,
  newSigner,
  nextSigner,
  SIGN_STATES,
  type SignAction,
  type Signer,
  type SignRequest,
  type SignRequestDraft,
  type SignRequestPatch,
} from '../../../shared/automation/sign.ts'
import { newId } from '../../../shared/newId.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql, updateColumns } from '../../db/statements.ts'

export { nextSigner }

type SignRow = Omit<SignRequest, 'signers' | 'audit' | 'status'> & { signers: string; audit: string; status: string }

function parseRecords<T>(text: string): T[] {
  const list = parseJson(text)
  return Array.isArray(list) ? (list.filter(isObject) as T[]) : []
}
const rowToSignRequest = (row: SignRow): SignRequest => ({
  ...row,
  // Of a state that nobody knows nothing more can be signed.
  status: SIGN_STATES.find((known) => known === row.status) ?? 'voided',
  signers: parseRecords<Signer>(row.signers),
  audit: parseRecords<AuditEntry>(row.audit),
})

const selectRequests = (rest: string, ...args: unknown[]): SignRequest[] =>
  sql<unknown[], SignRow>(
    `SELECT id, title, body, status, signers, audit, certificate, created_at AS createdAt, updated_at AS updatedAt, completed_at AS completedAt
     FROM zv_sign_requests WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToSignRequest)

export const listSignRequests = (): SignRequest[] => selectRequests('org_id = ? ORDER BY updated_at DESC, rowid DESC', getActiveOrgId())
export const getSignRequest = (id: string): SignRequest | null => selectRequests('id = ?', id)[0] ?? null

const titleOf = (title: unknown) => (typeof title === 'string' && title.trim()) || 'Untitled agreement'

export function createSignRequest({ title, body, signerNames = [] }: SignRequestDraft): SignRequest {
  const id = newId()
  const now = Date.now()
  const names = signerNames.map((name) => String(name).trim()).filter(Boolean)
  const created: AuditEntry = { at: now, event: 'created', detail: null }
  sql(
    `INSERT INTO zv_sign_requests (id, title, body, signers, audit, created_at, updated_at, org_id)
     VALUES (@id, @title, @body, @signers, @audit, @now, @now, @org)`,
  ).run({
    id,
    title: titleOf(title),
    body: body ?? '',
    signers: JSON.stringify(names.map((name, order) => newSigner(name, order))),
    audit: JSON.stringify([created]),
    now,
    org: getActiveOrgId(),
  })
  notify('automationChanged', 'sign')
  return getSignRequest(id) as SignRequest
}

function persistSignRequest(request: SignRequest): SignRequest {
  const { id, title, body, status, signers, audit, certificate, completedAt } = request
  updateColumns('zv_sign_requests', id, {
    title,
    body,
    status,
    signers: JSON.stringify(signers),
    audit: JSON.stringify(audit),
    certificate,
    updated_at: Date.now(),
    completed_at: completedAt,
  })
  notify('automationChanged', 'sign')
  return getSignRequest(id) as SignRequest
}

/** Reads, checks and writes as one: two calls cannot both find that it is their turn. `change` gives null when the step is not possible. */
const step = (id: string, change: (request: SignRequest) => SignRequest | null): SignRequest | null =>
  inTransaction(() => {
    const request = getSignRequest(id)
    const next = request && change(request)
    return next ? persistSignRequest(next) : request
  })

/** Text and signers are open only in a draft: later they are what people have read and signed. Once certified, nothing is. */
export const updateSignRequest = (id: string, { title, body, signers }: SignRequestPatch): SignRequest | null =>
  step(id, (request) => {
    if (request.certificate) return null
    const renamed = title === undefined ? request : { ...request, title: titleOf(title) }
    if (request.status !== 'draft') return renamed
    return {
      ...renamed,
      ...(typeof body === 'string' && { body }),
      ...(Array.isArray(signers) && {
        signers: signers.map((one, order) => newSigner(String(one.name ?? '').trim(), order, one.id || undefined)),
      }),
    }
  })

export function deleteSignRequest(id: string): boolean {
  const isGone = sql('DELETE FROM zv_sign_requests WHERE id = ?').run(id).changes > 0
  if (isGone) notify('automationChanged', 'sign')
  return isGone
}

const noted = (request: SignRequest, event: string, detail: string | null = null, at = Date.now()): AuditEntry[] => [
  ...request.audit,
  { at, event, detail },
]

/** Opens it for signing; nothing leaves this computer. */
export const sendSignRequest = (id: string): SignRequest | null =>
  step(id, (request) => {
    const count = request.signers.length
    if (request.status !== 'draft' || !count) return null
    return { ...request, status: 'out_for_signature', audit: noted(request, 'sent', `${count} signer${count === 1 ? '' : 's'}`) }
  })

export const computeCertificate = (request: Pick<SignRequest, 'body' | 'signers'>): string =>
  createHash('sha256').update(certifiedText(request)).digest('hex')

/** Whether text and signatures are still those that were certified. Null: there is no certificate. */
export function isCertificateSound(id: string): boolean | null {
  const request = getSignRequest(id)
  return request?.certificate ? request.certificate === computeCertificate(request) : null
}

export const signSignRequest = (id: string, { signerId, kind, data }: SignAction): SignRequest | null =>
  step(id, (request) => {
    const signer = request.status === 'out_for_signature' ? nextSigner(request) : null
    const signature = data.trim()
    if (!signer || signer.id !== signerId || !signature) return null
    const signedAt = Date.now()
    const signed: Signer = { ...signer, status: 'signed', signatureKind: kind, signatureData: signature, signedAt }
    const next: SignRequest = {
      ...request,
      signers: request.signers.map((one) => (one.id === signerId ? signed : one)),
      audit: noted(request, 'signed', signer.name, signedAt),
    }
    if (nextSigner(next)) return next
    const completedAt = Date.now()
    const certificate = computeCertificate(next)
    return {
      ...next,
      status: 'completed',
      completedAt,
      certificate,
      audit: noted(next, 'completed', certificate.slice(0, 16), completedAt),
    }
  })

/** Ends it for everybody. */
export const declineSignRequest = (id: string, signerId: string, reason: string): SignRequest | null =>
  step(id, (request) => {
    const signer = request.signers.find((one) => one.id === signerId)
    if (request.status !== 'out_for_signature' || !signer) return null
    const declined: Signer = { ...signer, status: 'declined', declineReason: reason.trim() || null }
    return {
      ...request,
      status: 'declined',
      signers: request.signers.map((one) => (one.id === signerId ? declined : one)),
      audit: noted(request, 'declined', reason ? `${signer.name}: ${reason}` : signer.name),
    }
  })

export const voidSignRequest = (id: string): SignRequest | null =>
  step(id, (request) =>
    request.status === 'completed' || request.status === 'voided'
      ? null
      : { ...request, status: 'voided', audit: noted(request, 'voided') },
  )
