// One form for signing in, signing up and coming back to a closed account; the second factor is asked for in the same place.
import { type FormEvent, useState } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { TextField } from '../lib/kit/Field.tsx'
import { join } from '../lib/kit/join.ts'
import styles from './Account.module.css'
import { CodeField } from './CodeField.tsx'
import { useSignInForm } from './useSignInForm.ts'

const WORDS = {
  login: ['Welcome back', 'Your desks are on this computer. Signing in brings them to your others.', 'Log in', 'Logging in…'],
  signup: ['Create an account', 'Your desks stay on this computer and come to your others.', 'Create account', 'Creating…'],
  closed: ['Restore account', '', 'Restore account', 'Restoring…'],
} as const

export function SignInForm() {
  const form = useSignInForm()
  const { mode, goTo, fields, change, submit, isBusy, error, notice, needsCode, isOffline, byMail, setByMail } = form
  const [hasRecoveryCode, setRecoveryCode] = useState(false)
  const [title, about, action, acting] = WORDS[mode]
  const send = (event: FormEvent) => {
    event.preventDefault()
    void submit()
  }
  const label = isOffline && mode === 'login' ? 'Sign in offline' : action
  const proof = mode === 'closed' && byMail ? fields.emailCode : fields.password
  const isReady = fields.email.trim() !== '' && proof !== '' && (!needsCode || fields.code.trim() !== '')
  const isWrongCode = needsCode && error !== null
  return (
    <section className={styles.card} aria-label={title}>
      <svg width="40" height="40" className={styles.mark} aria-hidden="true">
        <use href="#brand-mark" />
      </svg>
      <h1>{title}</h1>
      <p className={styles.about}>{notice ?? about}</p>
      <form className={styles.form} onSubmit={send} data-testid="sign-in-form">
        {mode === 'signup' && (
          <div className={styles.names}>
            <TextField
              label="First name"
              value={fields.firstName}
              onChange={(firstName) => change({ firstName })}
              autoComplete="given-name"
              maxLength={40}
            />
            <TextField
              label="Last name"
              value={fields.lastName}
              onChange={(lastName) => change({ lastName })}
              autoComplete="family-name"
              maxLength={40}
            />
          </div>
        )}
        <TextField
          label="Email"
          type="email"
          value={fields.email}
          onChange={(email) => change({ email })}
          autoComplete="username"
          spellCheck={false}
        />
        {mode === 'closed' && byMail ? (
          <TextField
            label="6-digit code from the email"
            value={fields.emailCode}
            onChange={(emailCode) => change({ emailCode })}
            inputMode="numeric"
            autoComplete="one-time-code"
          />
        ) : (
          !needsCode && (
            <TextField
              label="Password"
              type="password"
              value={fields.password}
              onChange={(password) => change({ password })}
              autoComplete={mode === 'signup' ? 'new-password' : 'current-password'}
            />
          )
        )}
        {needsCode &&
          (hasRecoveryCode ? (
            <TextField label="Recovery code" value={fields.code} onChange={(code) => change({ code })} error={error} spellCheck={false} />
          ) : (
            <CodeField
              label="Authentication code"
              value={fields.code}
              onChange={(code) => change({ code })}
              onFull={(code) => void submit(code)}
              error={error}
              autoFocus
              hint={
                <>
                  From your authenticator app.{' '}
                  <button type="button" className={styles.link} onClick={() => setRecoveryCode(true)}>
                    Use a recovery code
                  </button>
                </>
              }
            />
          ))}
        {error && !isWrongCode && (
          <p className={join(styles.note, styles.bad)} role="alert">
            {error}
          </p>
        )}
        <Button type="submit" tone="primary" className={styles.wide} disabled={isBusy || !isReady}>
          {isBusy ? acting : label}
        </Button>
        {mode === 'login' && !needsCode && (
          <Button icon="open_in_new" className={styles.wide} onClick={() => void form.signInOnWebsite()}>
            Sign in on the website
          </Button>
        )}
        {mode === 'closed' && (
          <Button
            className={styles.wide}
            onClick={() => {
              if (byMail) return setByMail(false)
              setByMail(true)
              void form.sendRestoreCode()
            }}
          >
            {byMail ? 'Use the password instead' : 'No password? Use a code sent by email'}
          </Button>
        )}
      </form>
      <p className={styles.under}>
        {mode === 'login' ? 'New here? ' : 'Already have an account? '}
        <button type="button" className={styles.link} onClick={() => goTo(mode === 'login' ? 'signup' : 'login')}>
          {mode === 'login' ? 'Create an account' : 'Log in'}
        </button>
      </p>
    </section>
  )
}
