// In the share dialog: in which view a desk opens, and how each of its websites shows to somebody who is not signed in.
import { useState } from 'react'
import type { SiteMode } from '../../../../shared/webAddress/presentation.ts'
import type { SiteChoice } from '../../../../shared/webAddress/siteShows.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { SHARE_VIEWS, shownWay } from './choices.ts'
import styles from './presentation.module.css'
import type { SharePresentationState, SiteRow } from './useSharePresentation.ts'

const WAYS: Readonly<Record<SiteMode, string>> = {
  live: 'Live inside the page',
  embed: 'Live inside the page',
  picture: 'A picture, one click from the real site',
  link: 'A plain link',
}

function choicesFor(options: readonly SiteMode[]): { value: SiteChoice; label: string }[] {
  const isLive = options.includes('live') || options.includes('embed')
  return [
    { value: 'auto', label: 'Best way' },
    ...(isLive ? [{ value: 'live' as const, label: 'Live' }] : []),
    ...(options.includes('picture') ? [{ value: 'picture' as const, label: 'Picture' }] : []),
    { value: 'link', label: 'Link' },
  ]
}

export function ShareSiteRow({ row, choice, choose }: { row: SiteRow; choice: SiteChoice; choose: (choice: SiteChoice) => void }) {
  const [isLarge, setLarge] = useState(false)
  const { host, title, url, state, result, error } = row
  const way = shownWay(choice, result?.options)
  const name = title && title !== url ? title : host
  const told = way === 'embed' && result?.provider ? `Live, in ${result.provider}` : WAYS[way]
  const says = { checking: 'Checking…', failed: error ?? 'Could not be checked.', ready: told }[state]
  const fellBack = state === 'ready' && way === 'link' && choice !== 'link' ? result?.refusal : null
  return (
    <li className={styles.site}>
      <div className={styles.line}>
        {result?.thumbnail ? (
          <button
            type="button"
            className={styles.thumbnail}
            aria-expanded={isLarge}
            aria-label={isLarge ? 'Hide the picture' : 'Show the picture'}
            data-tip={isLarge ? 'Hide the picture' : 'Show the picture'}
            onClick={() => setLarge(!isLarge)}
          >
            <img src={result.thumbnail} alt="" />
          </button>
        ) : (
          <span className={styles.thumbnail}>
            <SymbolIcon
              name={state === 'checking' ? 'progress_activity' : 'public'}
              size={18}
              className={state === 'checking' ? styles.turning : undefined}
            />
          </span>
        )}
        <span className={styles.name}>
          <b>{name}</b>
          <span>
            {host} · {says}
          </span>
        </span>
        {result && (
          <SelectField
            aria-label={`How ${name} shows`}
            value={choice}
            options={choicesFor(result.options)}
            onChange={choose}
            className={styles.pick}
          />
        )}
      </div>
      {fellBack && <p className={styles.note}>{fellBack}</p>}
      {isLarge && result?.thumbnail && (
        <img className={styles.large} src={result.thumbnail} alt={`What ${host} looks like to someone who is not signed in`} />
      )}
    </li>
  )
}

export function SharePresentationSection({ kind, presentation }: { kind: string; presentation: SharePresentationState }) {
  const { choices, sites, checking, setView, setLockView, setSite, retake } = presentation
  const isDesk = kind === 'task'
  if (!isDesk && !sites.length) return null
  return (
    <section className={styles.section}>
      {isDesk && (
        <>
          <div className={styles.row}>
            <span>Opens in</span>
            <Segmented label="Which view the link opens in" value={choices.view} options={SHARE_VIEWS} onChange={setView} />
          </div>
          <Check
            className={styles.choice}
            checked={!choices.lockView}
            onChange={(may) => setLockView(!may)}
            label="Let them switch to other views"
          />
        </>
      )}
      {sites.length > 0 && (
        <>
          <div className={styles.row}>
            <span>
              Websites · {sites.length}
              {checking > 0 && (
                <span role="status" className={styles.quiet}>
                  {' '}
                  Checking {sites.length - checking} of {sites.length}…
                </span>
              )}
            </span>
            <Button small tone="plain" disabled={checking > 0} data-tip="Visit every site again and take new pictures" onClick={retake}>
              Retake pictures
            </Button>
          </div>
          <ul className={styles.sites}>
            {sites.map((row) => (
              <ShareSiteRow
                key={row.widgetId}
                row={row}
                choice={choices.sites[row.widgetId] ?? 'auto'}
                choose={(choice) => setSite(row.widgetId, choice)}
              />
            ))}
          </ul>
          <p className={styles.note}>
            Most sites will not show inside another page. Those appear as a picture, one click from the real site. Pictures are taken in a
            private, signed-out window, so none of your accounts appear in them.
          </p>
        </>
      )}
    </section>
  )
}
