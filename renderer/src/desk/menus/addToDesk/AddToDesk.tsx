// The list of desks for what was chosen on a web page, and the name of a new one.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { Button } from '../../../lib/kit/Button.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { TextField } from '../../../lib/kit/Field.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Row } from '../../../lib/kit/Row.tsx'
import { findNamed } from '../../../lib/page/FindField.tsx'
import { listOpenDesks } from '../../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { layers } from '../../../lib/view/overlay.ts'
import styles from './AddToDesk.module.css'
import { type Destination, useDeskQuestionStore } from './deskQuestion.ts'

const nameOf = (title: string) => title.trim() || 'Untitled desk'
const becomes = (kind: string) => `Becomes ${kind === 'image' ? 'an' : 'a'} ${kind === 'webview' ? 'browser' : kind} work widget`

export default function AddToDesk() {
  const question = useDeskQuestionStore((state) => state.question)
  const asked = useRef({ question, count: 0 })
  if (asked.current.question !== question) asked.current = { question, count: asked.current.count + 1 }
  return question && <Choice key={asked.current.count} {...question} />
}

type ChoiceProps = NonNullable<ReturnType<typeof useDeskQuestionStore.getState>['question']>

function Choice({ noun, kind, suggestedTitle, isNew, answer }: ChoiceProps) {
  // Taken once: a list that sorts itself anew would move away from under the pointer.
  const [desks] = useState(() => listOpenDesks(useNodeStore.getState().nodes).sort((a, b) => b.updatedAt - a.updatedAt))
  const [isNaming, setNaming] = useState(isNew)
  const [query, setQuery] = useState('')
  const [name, setName] = useState(suggestedTitle)
  const body = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of the two begins in its field
  useEffect(() => {
    const field = body.current?.querySelector('input')
    field?.focus()
    field?.select()
  }, [isNaming])

  const found = findNamed(desks, query, ({ title }) => nameOf(title))
  const onEnter = (destination: () => Destination | null) => (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    const chosen = destination()
    if (chosen) answer(chosen)
  }
  const create = () => ({ newDeskTitle: name.trim() })
  const close = () => answer(null)
  return (
    <Dialog
      title={`Add ${noun} to desk`}
      width={440}
      z={layers['overlay-picker']}
      testId="add-to-desk"
      onClose={close}
      corner={<IconButton icon="close" label="Close" onClick={close} />}
      actions={
        isNaming && (
          <>
            {!isNew && <Button onClick={() => setNaming(false)}>Back</Button>}
            <Button tone="primary" onClick={() => answer(create())}>
              Create desk and add
            </Button>
          </>
        )
      }
    >
      <div ref={body}>
        <p className={styles.becomes}>{becomes(kind)}</p>
        {isNaming ? (
          <TextField label="New desk name" placeholder="New desk" value={name} onChange={setName} onKeyDown={onEnter(create)} />
        ) : (
          <>
            <TextField
              aria-label="Search desks"
              placeholder="Search desks"
              value={query}
              onChange={setQuery}
              onKeyDown={onEnter(() => (found[0] ? { deskId: found[0].id } : null))}
            />
            <div className={styles.list}>
              <Row icon="add" label="New desk…" onClick={() => setNaming(true)} />
              {found.map(({ id, title }) => (
                <Row key={id} icon="desk" label={nameOf(title)} onClick={() => answer({ deskId: id })} />
              ))}
              {!found.length && <p>{desks.length ? 'No desk matches that search.' : 'No desks yet.'}</p>}
            </div>
          </>
        )}
      </div>
    </Dialog>
  )
}
