// Several designs for one description, to pick from.
import { OfficeDialog } from '../../editorKit/index.ts'
import { useDesignSession } from '../editor/session.ts'
import { PageView } from '../page/PageView.tsx'
import { offeredDesigns, putLayout } from './actions.ts'
import styles from './ideas.module.css'

/** Two rows of three can be seen at once. */
const ROOM = { width: 232, height: 248 }

export function VariationsDialog({ onClose }: { onClose: () => void }) {
  const session = useDesignSession()
  const designs = offeredDesigns(session)
  const { width: w, height: h } = session.design
  const width = Math.round(Math.min(ROOM.width, (ROOM.height * w) / h))
  return (
    <OfficeDialog title="Pick a design" width={780} onClose={onClose}>
      <p>
        {designs.length === 1 ? 'Press it to use it' : `${designs.length} on-brand options`}
        {session.elements.length > 0 && '. It takes the place of what is on this page; Undo brings that back.'}
      </p>
      <div className={styles.variations} data-testid="design-variations">
        {designs.map((design, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: they have no ids and never change places
            key={index}
            type="button"
            aria-label={`Use design ${index + 1}`}
            data-tip="Use this design"
            onClick={() => {
              putLayout(session, design)
              onClose()
            }}
          >
            <PageView design={design} index={0} width={width} />
          </button>
        ))}
      </div>
    </OfficeDialog>
  )
}
