// One entry, read and written in place. What is typed is saved on leaving the field, the entry or the window.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import type { KnowledgeDraft, KnowledgeEntry } from '../../../../shared/records/knowledge.ts'
import { openCitedSource, type SourceTarget } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useSavePause } from '../../lib/savePause.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { useCardFloor } from '../../lib/view/floatingCards.ts'
import { useKnowledgeStore } from '../knowledgeStore.ts'
import styles from './EntryEditor.module.css'

const SOURCES: Readonly<Record<string, [kind: 'desk' | 'document' | 'widget' | 'file', name: string]>> = {
  node: ['desk', 'desk'],
  document: ['document', 'document'],
  widget: ['widget', 'work widget'],
  file: ['file', 'file'],
}

function Source({ source }: { source: { kind: string; id: string } }) {
  const [kind, name] = SOURCES[source.kind] ?? []
  return (
    <div className={styles.source}>
      <p>This entry follows your {name ?? 'workspace'}: change it there.</p>
      {kind && (
        <Button small iconEnd="arrow_forward" onClick={() => void openCitedSource({ kind, id: source.id } satisfies SourceTarget)}>
          Open the {name}
        </Button>
      )}
    </div>
  )
}

type TagChange = (now: readonly string[]) => string[]

/** The next tag may be typed before the last one is saved. */
function useTagChanges({ id, tags }: KnowledgeEntry): (change: TagChange) => Promise<void> {
  const wanted = useRef(tags)
  const underWay = useRef(0)
  useEffect(() => {
    if (!underWay.current) wanted.current = tags
  }, [tags])
  return async (change) => {
    const { update } = useKnowledgeStore.getState()
    const before = wanted.current
    wanted.current = change(before)
    const taken = before.filter((tag) => !wanted.current.includes(tag))
    underWay.current++
    const isKept = await update(id, { tags: [...wanted.current] })
    underWay.current--
    const stored = () => useKnowledgeStore.getState().entries.find((entry) => entry.id === id)?.tags ?? []
    if (!isKept) wanted.current = stored()
    else if (taken.length) {
      recordUndoWithToast({
        label: `Remove the tag “${taken.join(', ')}”`,
        undo: () => {
          const now = stored()
          return update(id, { tags: [...new Set([...before.filter((tag) => taken.includes(tag) || now.includes(tag)), ...now])] })
        },
        redo: () => update(id, { tags: stored().filter((tag) => !taken.includes(tag)) }),
      })
    }
  }
}

interface TagsProps {
  entryId: string
  tags: readonly string[]
  onChange?: (change: TagChange) => Promise<void>
}

function Tags({ entryId, tags, onChange }: TagsProps) {
  const [text, setText] = useState('')
  const take = () => {
    if (!text.trim()) return
    setText('')
    return onChange?.((now) => {
      const typed = [...now, text].join(',').split(',')
      return [...new Set(typed.map((tag) => tag.trim()).filter(Boolean))]
    })
  }
  // Nobody leaves the field when another screen comes, or when the window closes.
  useUnmountFlush(`knowledge:${entryId}`, take)
  const onKeyDown = (event: KeyboardEvent) => {
    if ((event.key !== 'Enter' && event.key !== ',') || event.nativeEvent.isComposing || !text.trim()) return
    event.preventDefault()
    void take()
  }
  return (
    <div className={styles.tags}>
      <SymbolIcon name="sell" size={16} />
      {tags.map((tag) => (
        <span key={tag} className={styles.tag}>
          {tag}
          {onChange && (
            <button
              type="button"
              className={styles.dropTag}
              aria-label={`Remove the tag ${tag}`}
              onClick={() => void onChange((now) => now.filter((one) => one !== tag))}
            >
              <SymbolIcon name="close" size={12} />
            </button>
          )}
        </span>
      ))}
      {onChange && (
        <input
          type="text"
          className={styles.newTag}
          aria-label="Add tag"
          placeholder="Add tag…"
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={onKeyDown}
          // It looks like a tag already.
          onBlur={() => void take()}
        />
      )}
    </div>
  )
}

/** The list has only the beginning of a mirror's text. */
function useWholeText({ id, body, source }: KnowledgeEntry): string {
  const [whole, setWhole] = useState(body)
  const isMirror = source !== undefined
  useEffect(() => {
    if (!isMirror) return
    api.knowledge.get(id).then(
      (entry) => entry && setWhole(entry.body),
      () => {},
    )
  }, [id, isMirror])
  return whole
}

const wordsOf = ({ title, body }: Pick<KnowledgeEntry, 'title' | 'body'>) => `${title}\n${body}`

/** `isNew`: its title waits to be written over. */
export function EntryEditor({ entry, isNew, onDeleted }: { entry: KnowledgeEntry; isNew: boolean; onDeleted: () => void }) {
  const { update, remove } = useKnowledgeStore.getState()
  const [title, setTitle] = useState(entry.title)
  const [given] = useState(title)
  const [body, setBody] = useState(entry.body)
  const isMirror = entry.source !== undefined
  const mirrored = useWholeText(entry)
  const saved = useRef({ title: entry.title, body: entry.body })
  const sent = useRef(new Set<string>())
  const save = async () => {
    const patch: KnowledgeDraft = {
      ...(title !== saved.current.title && { title }),
      ...(body !== saved.current.body && { body }),
    }
    if (isMirror || !Object.keys(patch).length) return
    const before = saved.current
    saved.current = { title, body }
    sent.current.add(wordsOf(saved.current))
    if (!(await update(entry.id, patch))) saved.current = before
  }
  useUnmountFlush(`knowledge:${entry.id}`, save)
  const pause = useSavePause(save)
  // An outside program may write in it meanwhile. What was sent from here comes back later, when more has been typed.
  useEffect(() => {
    const stored = { title: entry.title, body: entry.body }
    const known = saved.current
    if (wordsOf(stored) === wordsOf(known)) return sent.current.clear()
    if (sent.current.has(wordsOf(stored))) return
    saved.current = stored
    setTitle((typed) => mergeTexts(known.title, typed, stored.title))
    setBody((typed) => mergeTexts(known.body, typed, stored.body))
    pause.touch()
  }, [entry.title, entry.body, pause])
  const changeTags = useTagChanges(entry)
  useCardFloor()
  const field = useRef<HTMLInputElement>(null)
  const text = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    if (isNew) field.current?.select()
  }, [isNew])

  const onDelete = () => {
    // What was typed comes back with it.
    void save().then(() => remove(entry.id))
    onDeleted()
  }
  return (
    <article className={styles.editor} data-testid="knowledge-editor">
      <header>
        <IconButton
          icon="push_pin"
          on={entry.pinned}
          filled={entry.pinned}
          label={entry.pinned ? 'Unpin' : 'Pin to top and surface first to the AI'}
          onClick={() => void update(entry.id, { pinned: !entry.pinned })}
        />
        <input
          ref={field}
          type="text"
          className={styles.title}
          aria-label="Entry title"
          placeholder="Entry title"
          readOnly={isMirror}
          value={isMirror ? entry.title : title}
          onChange={(event) => {
            setTitle(event.target.value)
            pause.touch()
          }}
          onBlur={() => void save()}
          // A press would put the caret behind the words that wait to be written over.
          onMouseDown={(event) => {
            if (!isNew || title !== given) return
            event.preventDefault()
            event.currentTarget.focus()
            event.currentTarget.select()
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            text.current?.focus()
          }}
        />
      </header>
      {entry.source && <Source source={entry.source} />}
      <textarea
        ref={text}
        className={styles.body}
        aria-label="Entry text"
        placeholder={isMirror ? '' : 'Write what should be remembered. The AI will ground its answers in this.'}
        readOnly={isMirror}
        value={isMirror ? mirrored : body}
        onChange={(event) => {
          setBody(event.target.value)
          pause.touch()
        }}
        onBlur={() => void save()}
      />
      {/* Behind the text: whoever goes on from the title by Tab is writing. */}
      <footer data-card-floor>
        <Tags entryId={entry.id} tags={entry.tags} onChange={isMirror ? undefined : changeTags} />
        {!isMirror && (
          <Button small tone="plain" icon="delete" onClick={onDelete}>
            Delete entry
          </Button>
        )}
      </footer>
    </article>
  )
}
