// What the account service answers about accounts. Every answer is an object with `ok`; a refusal is {@link Refused}.

export interface Refused {
  ok: false
  /** A whole sentence; a code only where an account is closed, exported or restored. */
  error: string
  /** Always the sentence. */
  message: string
}
export interface ServiceAccount {
  id: string
  email: string
  handle: string
  firstName: string | null
  lastName: string | null
  /** First and last name, else the handle. */
  name: string
  emailVerified: boolean
  createdAt: number
}

/** POST /accounts/signup. */
export interface SignUpFields {
  email: string
  password: string
  firstName?: string | null
  lastName?: string | null
  deviceId?: string
}
/** POST /accounts/login. `totp` is the authenticator's code or a recovery code. */
export interface LogInFields {
  email: string
  password: string
  totp?: string
  deviceId?: string
}
export interface SignedIn {
  ok: true
  sessionToken: string
  account: ServiceAccount
}
/** A refused log-in: 401 with `twoFactorRequired`, or 403 with `code` "account_archived". */
export interface LogInRefused extends Refused {
  twoFactorRequired?: true
  code?: 'account_archived'
  archived?: { closedAt: number; eraseAt: number }
}
/** GET /accounts/me, POST /accounts/profile. */
export interface AccountAnswer {
  ok: true
  account: ServiceAccount
}
/** GET /account/2fa. */
export interface TwoFactorState {
  ok: true
  enabled: boolean
  pending: boolean
}
/** POST /account/2fa/setup. */
export interface TwoFactorSetup {
  ok: true
  secret: string
  otpauthUrl: string
}
/** POST /account/2fa/enable. */
export interface TwoFactorEnabled {
  ok: true
  recoveryCodes: string[]
}
/** GET /account/capabilities. */
export interface Capabilities {
  ok: true
  emailVerified: boolean
  /** The role in the organisation that the request names. */
  orgRole: string | null
  account_privacy: true
  consent_enforced: true
  account_export: true
  account_archive: true
  account_archive_email: true
}
/** POST /accounts/me/close: `confirm` "CLOSE" and a password or a mailed code, `totp` where a second factor is on. */
export interface CloseFields {
  confirm: string
  password?: string
  emailCode?: string
  totp?: string
}
export interface AccountClosed {
  ok: true
  closed: true
  closedAt: number
  eraseAt: number
  notRestorable: string[]
  held: string[]
}
/** POST /accounts/restore. */
export interface RestoreFields {
  email: string
  password?: string
  emailCode?: string
  totp?: string
  deviceId?: string
}
export interface AccountRestored extends SignedIn {
  restored: true
  notRestored: string[]
}
/** GET /inbox and the chat call `inbox`. */
export interface InboxItem {
  kind: 'message' | 'share' | 'contact-request' | 'document' | 'org-invitation'
  /** A conversation, the token of a link, a request, a live document or an organisation. */
  id: string
  title: string
  preview: string
  ts: number
  unread: number
  convKind?: string
  /** Of a live document. */
  docType?: string
  /** How many come as soon as the request is accepted. */
  desks?: number
}
/** POST /auth/desktop with {`code`, `codeVerifier`}. */
export interface DesktopSignIn {
  ok: true
  sessionToken: string
  email: string
  handle: string
}
