// Stands before the work when nobody is signed in. One may always go on without an account.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { rememberFocus } from '../lib/kit/focusBack.ts'
import { takeLostKeys } from '../lib/kit/lostFocus.ts'
import { tabStops } from '../lib/kit/tabStops.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import styles from './Account.module.css'
import { SignInForm } from './SignInForm.tsx'

export default function Gate() {
  const room = useRef<HTMLDivElement>(null)
  // Behind it may stand what the last start left open, such as a letter.
  const [giveBack] = useState(rememberFocus)
  useEffect(() => {
    const inside = room.current
    if (!inside) return
    const fields = tabStops(inside, 'input') as HTMLInputElement[]
    ;(fields.find(({ value }) => !value) ?? inside).focus()
    const release = takeLostKeys(inside)
    return () => {
      release()
      giveBack(inside)
    }
  }, [giveBack])
  const keepInside = (event: KeyboardEvent) => {
    // The shortcuts of the window behind it would open things there. Enlarging is for whoever cannot read this.
    if ((event.ctrlKey || event.metaKey) && !/^[-+=0]$/.test(event.key)) {
      event.stopPropagation()
      // These the window takes even from fields that keep their keys.
      if (/^[k,/o]$/i.test(event.key)) event.preventDefault()
    }
    if (event.key !== 'Tab' || !room.current) return
    const stops = tabStops(room.current)
    const [first, last] = [stops[0], stops.at(-1)]
    const wrap =
      event.shiftKey && document.activeElement === first ? last : !event.shiftKey && document.activeElement === last ? first : null
    if (!wrap) return
    event.preventDefault()
    wrap.focus()
  }
  const goOn = () =>
    useAccountStore
      .getState()
      .setSkipped(true)
      .catch(() => showNotice({ text: 'That could not be kept. Please try again.', icon: 'error' }))
  return (
    <div ref={room} role="dialog" aria-modal="true" aria-label="Sign in" tabIndex={-1} className={styles.gate} onKeyDown={keepInside}>
      <header className="zv-top-bar">
        <div className="zv-brand">
          <svg width="20" height="20" aria-hidden="true">
            <use href="#brand-mark" />
          </svg>
          OmbrixDesk
        </div>
      </header>
      <div className={styles.room}>
        <SignInForm />
        <Button tone="plain" onClick={() => void goOn()} data-testid="continue-without-account">
          Continue without an account
        </Button>
      </div>
    </div>
  )
}
