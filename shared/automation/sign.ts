// An agreement that named people sign one after another on this computer.
import { newId } from '../newId.ts'

export const SIGN_STATES = ['draft', 'out_for_signature', 'completed', 'declined', 'voided'] as const
export type SignRequestStatus = (typeof SIGN_STATES)[number]
export type SignatureKind = 'typed' | 'drawn'

export interface Signer {
  id: string
  name: string
  /** The place in the order of signing, from 0. */
  order: number
  status: 'pending' | 'signed' | 'declined'
  signatureKind: string | null
  /** The typed name, or a drawing as a data address. */
  signatureData: string | null
  signedAt: number | null
  declineReason: string | null
}
export interface AuditEntry {
  at: number
  event: string
  detail: string | null
}
export interface SignRequest {
  id: string
  title: string
  body: string
  status: SignRequestStatus
  signers: Signer[]
  audit: AuditEntry[]
  /** SHA-256 over the text and every signature, once all have signed. */
  certificate: string | null
  createdAt: number
  updatedAt: number
  completedAt: number | null
}
export interface SignRequestDraft {
  title?: string
  body?: string
  signerNames?: string[]
}
export interface SignRequestPatch {
  title?: string
  body?: string
  /** Only while it is a draft. */
  signers?: Signer[]
}
export interface SignAction {
  signerId: string
  kind: string
  data: string
}

export const newSigner = (name: string, order: number, id: string = newId()): Signer => ({
  id,
  name,
  order,
  status: 'pending',
  signatureKind: null,
  signatureData: null,
  signedAt: null,
  declineReason: null,
})

/** Whose turn it is, whatever state the agreement is in. */
export function nextSigner({ signers }: Pick<SignRequest, 'signers'>): Signer | null {
  const pending = signers.filter(({ status }) => status === 'pending')
  return pending.reduce<Signer | null>((first, one) => (first && first.order <= one.order ? first : one), null)
}

/** What the certificate vouches for, as one text. */
export const certifiedText = (request: Pick<SignRequest, 'body' | 'signers'>): string =>
  [
    request.body,
    ...signersInOrder(request).map(({ id, name, signatureKind, signatureData, signedAt }) =>
      [id, name, signatureKind, signatureData, signedAt].join(':'),
    ),
  ].join('\0')

export const signersInOrder = ({ signers }: Pick<SignRequest, 'signers'>): Signer[] => signers.toSorted((a, b) => a.order - b.order)

/** One a line or between commas. */
export const splitNames = (text: string): string[] =>
  text
    .split(/[\n,]/)
    .map((name) => name.trim())
    .filter(Boolean)
