// What the sign-in form does with the service's answers.
import { useState } from 'react'
import { api } from '../lib/api/index.ts'
import { requestRestoreCode } from '../lib/cloud/account.ts'
import { cloudEndpoints } from '../lib/cloud/endpoints.ts'
import { tell } from '../lib/prompt/prompts.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { comeBackOnline } from './comeBack.ts'
import { askToVerify } from './verifyStore.ts'

export type SignInMode = 'login' | 'signup' | 'closed'
interface Fields {
  email: string
  password: string
  firstName: string
  lastName: string
  code: string
  /** Of a closed account: proof by mail in place of the password. */
  emailCode: string
}

const KNOWN_HERE =
  'Could not reach the Ombrix server. Your desks are on this computer: sign in offline with the password you last used here.'
const FIRST_HERE =
  'Could not reach the Ombrix server. Signing in for the first time on this computer needs a connection; try again when you are back online.'

const NO_SERVICE = 'No account service is set yet. Put its address into Settings › Account.'
/** Said before anything is typed, which would be for nothing. */
const whyNot = () => (cloudEndpoints.httpUrl ? null : NO_SERVICE)

export function useSignInForm() {
  const { cachedEmail, login, signup, restore, signInOffline } = useAccountStore.getState()
  const [mode, setMode] = useState<SignInMode>(cachedEmail ? 'login' : 'signup')
  const [fields, setFields] = useState<Fields>({
    email: cachedEmail ?? '',
    password: '',
    firstName: '',
    lastName: '',
    code: '',
    emailCode: '',
  })
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(whyNot)
  const [notice, setNotice] = useState<string | null>(null)
  const [needsCode, setNeedsCode] = useState(false)
  const [isOffline, setOffline] = useState(false)
  const [byMail, setByMail] = useState(false)

  const email = fields.email.trim().toLowerCase()
  const change = (part: Partial<Fields>) => {
    setFields((now) => ({ ...now, ...part }))
    // Another address may be reachable, or have no second factor.
    if (part.email !== undefined) {
      setOffline(false)
      setNeedsCode(false)
    }
  }
  const goTo = (next: SignInMode) => {
    setMode(next)
    setError(whyNot())
    setNotice(null)
    setNeedsCode(false)
    setOffline(false)
  }

  async function signInWithoutService() {
    const outcome = await signInOffline(fields.email, fields.password)
    if (outcome === 'ok') void comeBackOnline(email, fields.password)
    if (outcome === 'wrong') setError('That password is not right.')
    if (outcome === 'none') setError(FIRST_HERE)
  }

  async function restoreClosed(code: string) {
    const proof = byMail ? { emailCode: fields.emailCode.trim() } : { password: fields.password }
    const result = await restore({ email, ...proof, ...(needsCode ? { totp: code.trim() } : {}) })
    if (result.ok) {
      // The form is gone by then.
      const { notRestored } = result
      if (notRestored.length) await tell({ title: 'Your account is back', body: `What could not be restored: ${notRestored.join('; ')}` })
      return
    }
    if (result.twoFactorRequired) setNeedsCode(true)
    if (!result.twoFactorRequired || needsCode) setError(result.message)
  }

  async function enter(code: string) {
    const { password } = fields
    const [firstName, lastName] = [fields.firstName.trim(), fields.lastName.trim()]
    const result =
      mode === 'signup'
        ? await signup({ email, password, firstName, lastName })
        : await login({ email, password, ...(needsCode ? { totp: code.trim() } : {}) })
    if (result.ok) {
      setFields((now) => ({ ...now, password: '', code: '' }))
      // Until then, what others share with this address does not arrive.
      if (result.account.emailVerified === false) askToVerify()
      return
    }
    if (result.code === 'ARCHIVED') {
      setMode('closed')
      setNotice(result.error)
      setByMail(false)
    } else if (result.code === 'TWO_FACTOR') {
      if (needsCode) setError(result.error)
      setNeedsCode(true)
    } else if (result.code === 'EMAIL_EXISTS') {
      setMode('login')
      setError('An account with that email exists. Switched you to log in.')
    } else if (result.code === 'NETWORK') {
      setOffline(true)
      setError(cachedEmail?.toLowerCase() === email ? KNOWN_HERE : FIRST_HERE)
    } else setError(result.error)
  }

  async function submit(code = fields.code) {
    if (isBusy) return
    if (!cloudEndpoints.httpUrl) return setError(NO_SERVICE)
    setBusy(true)
    setError(null)
    try {
      if (isOffline && mode === 'login') await signInWithoutService()
      else if (mode === 'closed') await restoreClosed(code)
      else await enter(code)
    } finally {
      setBusy(false)
    }
  }

  async function signInOnWebsite() {
    setError(null)
    const begun = await api.auth.beginSignIn().catch(() => ({ ok: false as const, error: 'The browser could not be opened.' }))
    if (begun.ok) setNotice('Your browser has the sign-in page. When you are done there, it brings you back here.')
    else setError(begun.error)
  }

  async function sendRestoreCode() {
    setError(null)
    const { ok, message } = await requestRestoreCode(email)
    if (ok) setNotice(message)
    else setError(message)
  }

  return {
    mode,
    goTo,
    fields,
    change,
    submit,
    isBusy,
    error,
    notice,
    needsCode,
    isOffline,
    byMail,
    setByMail,
    signInOnWebsite,
    sendRestoreCode,
  }
}
