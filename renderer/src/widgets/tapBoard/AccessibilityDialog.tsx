// Helps to permit keystrokes on macOS, which no application may send without that.
import { useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './tapBoard.module.css'

const CHECK_MS = 1500
const CLOSE_MS = 1100

export function AccessibilityDialog({ onClose }: { onClose: () => void }) {
  const [isGranted, setGranted] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const [bundle, setBundle] = useState<string | null>(null)
  const close = useRef(onClose)
  close.current = onClose
  useEffect(() => {
    if (isGranted) {
      const timer = setTimeout(() => close.current(), CLOSE_MS)
      return () => clearTimeout(timer)
    }
    const check = () =>
      void api.streamdeck.checkAccessibility().then(
        (granted) => granted && setGranted(true),
        () => {},
      )
    check()
    const timer = setInterval(check, CHECK_MS)
    return () => clearInterval(timer)
  }, [isGranted])

  const run = (work: () => Promise<unknown>) => {
    setBusy(true)
    work()
      .catch(() => {})
      .finally(() => setBusy(false))
  }
  const ways = [
    {
      title: 'A. Try macOS’s built-in prompt',
      text: 'The system asks by itself. It only does so once per launch.',
      action: 'Allow keyboard control',
      work: api.streamdeck.promptAccessibility,
    },
    {
      title: 'B. Open System Settings yourself',
      text: 'Opens the settings; the steps below lead to the right list.',
      action: 'Open System Settings',
      work: api.streamdeck.openSettingsApp,
    },
    {
      title: 'C. Show me the app to drag in (foolproof)',
      text: 'Shows the running app in the Finder, to be dragged into the list.',
      action: 'Show me the app',
      work: async () => setBundle((await api.streamdeck.revealAppInFinder()).bundleName),
    },
  ]
  return (
    <Dialog
      title="Allow OmbrixDesk to control your keyboard"
      width={520}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
    >
      {isGranted ? (
        <div role="status" className={styles.granted}>
          <strong>Permission granted ✨</strong>
          <p>Closing automatically — your keystroke buttons will work now.</p>
        </div>
      ) : (
        <div className={styles.help}>
          <p>macOS blocks keystrokes from other apps (⌘C, ⌘V, ⌘⇧4, typed text) until OmbrixDesk has the Accessibility permission.</p>
          {ways.map(({ title, text, action, work }, index) => (
            <section key={title}>
              <span>
                <strong>{title}</strong>
                <small>{text}</small>
              </span>
              <Button small tone={index ? 'normal' : 'primary'} disabled={isBusy} onClick={() => run(work)}>
                {action}
              </Button>
            </section>
          ))}
          {bundle && (
            <p role="status">
              Finder opened with {bundle} highlighted. Drag that file into the Accessibility list in System Settings → Privacy & Security →
              Accessibility.
            </p>
          )}
          <ol>
            <li>Choose Privacy & Security in the left sidebar.</li>
            <li>Choose Accessibility on the right.</li>
            <li>Look for {bundle ?? 'OmbrixDesk'} and switch it on, or drag it in from the Finder, or use the “+” under the list.</li>
          </ol>
          <small>
            A development build appears under the name of its development runtime instead of “OmbrixDesk”: “Show me the app” is the sure
            way.
          </small>
          <small role="status">Checking every 1.5s…</small>
        </div>
      )}
    </Dialog>
  )
}
