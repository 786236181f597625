// The calendars that feed the days: feeds, linked accounts and the user's own.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { ExternalAccount, ExternalCalendar } from '../../../../shared/records/calendar.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { useExternalCalendarsStore, useExternalEventsStore } from '../../lib/stores/calendars.ts'
import { importCalendarFiles } from '../importFile.ts'
import styles from './CalendarAccountsSettings.module.css'
import { CalendarRow } from './CalendarRow.tsx'
import { freeColour } from './palette.ts'
import { SignIn } from './SignIn.tsx'
import type { Settings, Told } from './settings.ts'

const LINKS = {
  google: {
    label: 'Google Calendar',
    steps: [
      'Open Google Calendar in a browser and go to its settings.',
      'Choose the calendar at the left, under “Settings for my calendars”.',
      'Scroll to “Integrate calendar”.',
      'Copy the “Secret address in iCal format” and paste it above.',
    ],
  },
  outlook: {
    label: 'Outlook',
    steps: [
      'Open Outlook on the web and go to Settings, then Calendar.',
      'Choose “Shared calendars”.',
      'Under “Publish a calendar” pick the calendar and “Can view all details”, then publish.',
      'Copy the ICS link and paste it above.',
    ],
  },
} as const
type LinkKey = keyof typeof LINKS
const count = (events: number) => `${events} ${events === 1 ? 'event' : 'events'}`

export function CalendarAccountsSettings() {
  const [calendars, setCalendars] = useState<readonly ExternalCalendar[] | null>(null)
  const [accounts, setAccounts] = useState<readonly ExternalAccount[]>([])
  const [busy, setBusy] = useState(false)
  const [told, setTold] = useState<Told>(null)
  const [signIn, setSignIn] = useState(false)
  const running = useRef(false)
  const picker = useRef<HTMLInputElement>(null)

  const reload = useCallback(async () => {
    const [list, linked] = await Promise.all([api.externalCalendars.list(), api.externalCalendars.accounts()])
    setCalendars(list)
    setAccounts(linked)
    // The days on the screen show the change too.
    useExternalCalendarsStore.setState({ calendars: list, loaded: true })
    void useExternalEventsStore.getState().reload()
  }, [])
  const failed = useCallback((error: unknown) => {
    console.error('[calendar]', error)
    setTold({ error: 'That did not work. Nothing was lost; try again.' })
  }, [])
  useEffect(() => void reload().catch(failed), [reload, failed])

  const settings: Settings = {
    busy,
    async run(work) {
      if (running.current) return
      running.current = true
      setBusy(true)
      setTold(null)
      try {
        setTold(await work())
        await reload()
      } catch (error) {
        failed(error)
      } finally {
        running.current = false
        setBusy(false)
      }
    },
    change: (work) => work.then(reload).catch(failed),
  }
  const addOwn = () => settings.change(api.externalCalendars.addInternal('New calendar', freeColour(calendars ?? [])))
  return (
    <div className={styles.settings}>
      <AddFeed calendars={calendars ?? []} settings={settings} />
      {told && (
        <p className={'ok' in told ? styles.good : styles.bad} role={'ok' in told ? 'status' : 'alert'}>
          {'ok' in told ? told.ok : told.error}
        </p>
      )}
      <section>
        <h3>Your calendars</h3>
        {!calendars && <p>Loading…</p>}
        {calendars?.length === 0 && <p>None yet. Add one above and its events appear on every Ombrix calendar.</p>}
        {calendars && (
          <>
            <ul className={styles.calendars}>
              {calendars.map((calendar) => (
                <CalendarRow key={calendar.id} calendar={calendar} calendars={calendars} settings={settings} />
              ))}
            </ul>
            <Button icon="add" onClick={() => void addOwn()}>
              New Ombrix calendar
            </Button>
            <Button icon="upload_file" onClick={() => picker.current?.click()}>
              Add events from a file
            </Button>
            <input
              ref={picker}
              type="file"
              accept=".ics,text/calendar"
              hidden
              onChange={({ target }) => {
                const files = [...(target.files ?? [])]
                target.value = ''
                void importCalendarFiles(files)
              }}
            />
          </>
        )}
      </section>
      <section>
        <Button tone="plain" icon={signIn ? 'expand_less' : 'expand_more'} aria-expanded={signIn} onClick={() => setSignIn(!signIn)}>
          Sign in with Google or Microsoft instead
        </Button>
        {signIn && <SignIn accounts={accounts} calendars={calendars ?? []} settings={settings} />}
      </section>
    </div>
  )
}

const NO_FEED = { address: '', name: '' }

function AddFeed({ calendars, settings }: { calendars: readonly ExternalCalendar[]; settings: Settings }) {
  // The address is fetched from elsewhere, and whoever has it reads the calendar.
  const [{ address, name }, setWords] = useKeptWords('calendar feed', NO_FEED, { isSecret: true })
  const [help, setHelp] = useState<LinkKey | null>(null)
  const add = () =>
    settings.run(async () => {
      const draft = { name: name.trim() || 'Calendar', sourceRef: address.trim(), color: freeColour(calendars) }
      const answer = await api.externalCalendars.add({ provider: 'ics', ...draft })
      if (!answer.ok) return { error: answer.error }
      const { ok, events, error } = answer.result
      if (!ok) return { error: error ?? 'The feed could not be read.' }
      setWords((now) => (now.address === address ? NO_FEED : now))
      return { ok: events ? `Connected — ${count(events)} in view.` : 'Connected. The feed has no events in the next two years.' }
    })
  return (
    <section>
      <h3>Add a calendar</h3>
      <p>
        Paste the private ICS link from Google or Outlook. It works straight away, and it is read-only — your events appear in Ombrix and
        nothing here changes them.
      </p>
      <form
        className={styles.add}
        onSubmit={(event) => {
          event.preventDefault()
          if (address.trim()) void add()
        }}
      >
        <TextField
          aria-label="Address of the feed"
          placeholder="https://calendar.google.com/calendar/ical/…/basic.ics"
          autoComplete="off"
          spellCheck={false}
          value={address}
          onChange={(next) => setWords((before) => ({ ...before, address: next }))}
        />
        <TextField
          aria-label="Name"
          placeholder="Name"
          value={name}
          onChange={(next) => setWords((before) => ({ ...before, name: next }))}
        />
        <Button type="submit" tone="primary" disabled={settings.busy || !address.trim()}>
          {settings.busy ? 'Adding…' : 'Add'}
        </Button>
      </form>
      <div className={styles.help}>
        {(Object.keys(LINKS) as LinkKey[]).map((key) => (
          <Button key={key} small tone="plain" aria-expanded={help === key} onClick={() => setHelp(help === key ? null : key)}>
            Where is my {LINKS[key].label} link?
          </Button>
        ))}
      </div>
      {help && (
        <ol className={styles.steps}>
          {LINKS[help].steps.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      )}
    </section>
  )
}
