// What would print badly, the worst first. A press goes there.
import { useDeferredValue, useMemo, useState } from 'react'
import { type PreflightFinding, type PreflightSeverity, preflightDesign } from '../../../../shared/design/checks/preflight.ts'
import { pageNumberOf } from '../../../../shared/design/pages.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useDesign, useDesignSession } from '../editor/session.ts'
import { CutText } from './CutText.tsx'
import styles from './checks.module.css'
import { useDrawings } from './useDrawings.ts'

const SECTIONS: readonly (readonly [PreflightSeverity, heading: string])[] = [
  ['error', 'Must fix'],
  ['warning', 'Worth fixing'],
  ['info', 'For information'],
]

function iconOf(findings: readonly PreflightFinding[]): string {
  if (!findings.length) return 'check_circle'
  return findings.some(({ severity }) => severity === 'error') ? 'error' : 'warning'
}

const NONE: ReadonlySet<string> = new Set()

interface PreflightPanelProps {
  design: DesignBody
  /** The loose text frames that cut off their words, and the tables that cut off their rows. */
  cut?: ReadonlySet<string>
  /** The addresses of stored pictures that are drawings. */
  drawings?: ReadonlySet<string>
  onReveal: (page: number, elementId?: string) => void
}

export function PreflightPanel({ design, cut = NONE, drawings = NONE, onReveal }: PreflightPanelProps) {
  const findings = useMemo(() => preflightDesign(design, { cut, drawings }), [design, cut, drawings])
  const count = findings.length
  return (
    <div className={styles.panel} data-testid="design-preflight">
      <p className={styles.chip} data-severity={findings[0]?.severity ?? 'none'}>
        <SymbolIcon name={iconOf(findings)} size={16} />
        {count ? `${count} ${count === 1 ? 'thing' : 'things'} to look at` : 'Ready to print'}
      </p>
      <p>{count ? 'Click a line to go to it.' : 'Checked resolution, stroke weights, type sizes, bleed and the trim edge.'}</p>
      {!count && (
        <p>
          Nothing to fix. Every image is sharp enough for print, no rule is thinner than a hairline, no type is too small to read, and
          nothing live sits outside the trim.
        </p>
      )}
      <div className={styles.findings}>
        {SECTIONS.map(([severity, heading]) => {
          const own = findings.filter((finding) => finding.severity === severity)
          if (!own.length) return null
          return (
            <section key={severity} aria-label={heading}>
              <h3>{heading}</h3>
              {own.map((finding) => (
                <Row key={finding.id} finding={finding} design={design} onReveal={onReveal} />
              ))}
            </section>
          )
        })}
      </div>
      <small>
        Not checked here: colour separations, total ink coverage and font embedding. This document is RGB and carries no colour profiles, so
        those belong to whoever makes the plates. Ask your printer for a proof.
      </small>
    </div>
  )
}

function Row({
  finding: { severity, page, elementId, title, detail },
  design,
  onReveal,
}: PreflightPanelProps & { finding: PreflightFinding }) {
  const words = (
    <>
      <SymbolIcon name={severity} size={16} />
      <span>
        <b>
          {title}
          {page !== undefined && ` · Page ${pageNumberOf(design, page)}`}
        </b>
        {detail}
      </span>
    </>
  )
  if (page === undefined)
    return (
      <div className={styles.row} data-severity={severity}>
        {words}
      </div>
    )
  return (
    <button type="button" className={styles.row} data-severity={severity} onClick={() => onReveal(page, elementId)}>
      {words}
    </button>
  )
}

export function OpenPreflightPanel() {
  const session = useDesignSession()
  const design = useDeferredValue(useDesign((state) => state.design))
  const [cut, setCut] = useState(NONE)
  const drawings = useDrawings(design)
  const reveal = (page: number, elementId?: string) => {
    session.goTo(page)
    if (session.design.elements.some(({ id }) => id === elementId)) session.select([elementId ?? ''])
  }
  return (
    <>
      <CutText design={design} theme={session.theme} onMeasured={setCut} />
      <PreflightPanel design={design} cut={cut} drawings={drawings} onReveal={reveal} />
    </>
  )
}
