// A code from an authenticator app at each sign-in: turned on with the first code, turned off with one.

import { useEffect, useState } from 'react'
import { renderSVG } from 'uqr'
import { disableTwoFactor, enableTwoFactor, startTwoFactorSetup, twoFactorStatus } from '../../lib/cloud/account.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { Buttons, Note, SettingRow } from '../panel/pieces.tsx'
import styles from './Account.module.css'

type Step =
  { at: 'idle' } | { at: 'setup'; secret: string; otpauthUrl: string } | { at: 'recovery'; codes: readonly string[] } | { at: 'disable' }
const IDLE: Step = { at: 'idle' }

export function TwoFactor({ token }: { token: string }) {
  const [isOn, setOn] = useState<boolean | null>(null)
  const [step, setStep] = useState<Step>(IDLE)
  const [code, setCode] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  useEffect(() => {
    let isWanted = true
    void twoFactorStatus(token).then(({ enabled }) => isWanted && setOn(enabled))
    return () => {
      isWanted = false
    }
  }, [token])
  if (isOn === null) return null

  const show = (next: Step) => {
    setStep(next)
    setCode('')
    setError(null)
  }
  const run = async (work: () => Promise<{ ok: true } | { ok: false; error: string }>) => {
    if (isBusy) return
    setBusy(true)
    setError(null)
    const answer = await work().finally(() => setBusy(false))
    if (!answer.ok) setError(answer.error)
  }
  const begin = () =>
    run(async () => {
      const answer = await startTwoFactorSetup(token)
      if (answer.ok) show({ at: 'setup', secret: answer.secret, otpauthUrl: answer.otpauthUrl })
      return answer
    })
  const turnOn = () =>
    run(async () => {
      const answer = await enableTwoFactor(token, code.trim())
      if (!answer.ok) return answer
      setOn(true)
      show({ at: 'recovery', codes: answer.recoveryCodes })
      return answer
    })
  const turnOff = () =>
    run(async () => {
      const answer = await disableTwoFactor(token, code.trim())
      if (!answer.ok) return answer
      setOn(false)
      show(IDLE)
      return answer
    })

  return (
    <>
      <SettingRow
        label="Two-factor authentication"
        description={isOn ? 'On. A code is required at each new sign-in.' : 'Off. Add a code from an authenticator app.'}
      >
        {step.at === 'idle' && (
          <Button icon="lock" disabled={isBusy} data-testid="two-factor" onClick={() => (isOn ? show({ at: 'disable' }) : void begin())}>
            {isBusy ? 'Working…' : isOn ? 'Turn off' : 'Turn on'}
          </Button>
        )}
      </SettingRow>
      {step.at === 'setup' && (
        <div className={styles.panel}>
          <Note>
            Add this secret to your authenticator app (Google Authenticator, 1Password, Authy), then enter the 6-digit code it shows.
          </Note>
          <div className={styles.secret}>
            <img
              alt="QR code with the secret, for the camera of your phone"
              src={`data:image/svg+xml,${encodeURIComponent(renderSVG(step.otpauthUrl, { border: 2 }))}`}
            />
            <div>
              <code data-testid="two-factor-secret">{step.secret}</code>
              <small>{step.otpauthUrl}</small>
            </div>
          </div>
          <CodeForm code={code} onChange={setCode} onSend={turnOn} label="Code" placeholder="123456" />
          <Buttons>
            <Button tone="primary" disabled={isBusy || !code.trim()} onClick={() => void turnOn()}>
              {isBusy ? 'Verifying…' : 'Verify and turn on'}
            </Button>
            <Button onClick={() => show(IDLE)}>Cancel</Button>
          </Buttons>
        </div>
      )}
      {step.at === 'recovery' && (
        <div className={styles.panel}>
          <Note>Save these recovery codes somewhere safe. Each works once if you lose your authenticator. They are shown only now.</Note>
          <ul className={styles.codes} data-testid="recovery-codes">
            {step.codes.map((one) => (
              <li key={one}>{one}</li>
            ))}
          </ul>
          <Buttons>
            <Button tone="primary" onClick={() => show(IDLE)}>
              I saved them
            </Button>
          </Buttons>
        </div>
      )}
      {step.at === 'disable' && (
        <div className={styles.panel}>
          <Note>Enter a current code (or a recovery code) to turn two-factor off.</Note>
          <CodeForm code={code} onChange={setCode} onSend={turnOff} label="Code" />
          <Buttons>
            <Button tone="primary" disabled={isBusy || !code.trim()} onClick={() => void turnOff()}>
              {isBusy ? 'Working…' : 'Turn off two-factor'}
            </Button>
            <Button onClick={() => show(IDLE)}>Cancel</Button>
          </Buttons>
        </div>
      )}
      {error && <Note tone="bad">{error}</Note>}
    </>
  )
}

interface CodeFormProps {
  code: string
  onChange: (code: string) => void
  onSend: () => Promise<void>
  label: string
  placeholder?: string
}
const CodeForm = ({ code, onChange, onSend, label, placeholder }: CodeFormProps) => (
  <form
    onSubmit={(event) => {
      event.preventDefault()
      if (code.trim()) void onSend()
    }}
  >
    <TextField
      label={label}
      value={code}
      onChange={onChange}
      placeholder={placeholder}
      inputMode="numeric"
      autoComplete="one-time-code"
      className={styles.code}
    />
  </form>
)
