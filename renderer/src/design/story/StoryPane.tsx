// A story as plain text beside the page.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { storyFrames } from '../../../../shared/design/flow/reflow.ts'
import { readSource, type SourcePiece, sourcePieces, sourceText, storyOfPieces } from '../../../../shared/design/story/source.ts'
import { type DesignText, designTextStats, storyNotes } from '../../../../shared/design/text.ts'
import { addStoryPage } from '../../../../shared/design/threads.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { storyAtHand, useDesign, useDesignSession } from '../editor/session.ts'
import styles from './story.module.css'

const PLACEHOLDER = 'Type the story. It flows through every linked frame.\n\n### Heading\n- bullet\n> quote'

/**
 * Shows the story at hand, else the first one of the design, else a hint. The ref to the textarea
 * is held here and not in the pane below, so that a change of story, which builds that pane anew,
 * does not run the focus effect again.
 */
export function StoryPane() {
  const session = useDesignSession()
  const storyId = useDesign((state) => storyAtHand(state) ?? Object.keys(state.design.stories ?? {})[0])
  const area = useRef<HTMLTextAreaElement>(null)
  // Only when it opens: another story comes from work on the page, and the keys stay there.
  useEffect(() => area.current?.focus(), [])
  if (!storyId) {
    return (
      <EmptyState icon="edit_note" title="No story yet">
        Paste a long text onto the page, or link two text frames, and it can be written here.
      </EmptyState>
    )
  }
  return <StoryTextPane key={storyId} area={area} storyId={storyId} onClose={() => session.showPane(null)} />
}

/**
 * A text, the pieces read from it and the story built from them belong together and are replaced
 * together; the story object also tells whether the text is still current.
 */
interface Typed {
  text: string
  pieces: readonly SourcePiece[]
  story: DesignText
}
function typedOf(story: DesignText): Typed {
  const pieces = sourcePieces(story)
  return { text: sourceText(pieces), pieces, story }
}

/** The first number that no note has, also none that is only half typed. */
function freeNote(text: string): number {
  // Takes the names of lines that start like a note: with [^1]: and [^3]: there, the answer is 2.
  // A name such as [^a] is collected too, but stands in the way of no number.
  const taken = new Set([...text.matchAll(/^\[\^([\w-]+)\]:/gm)].map((match) => match[1]))
  let number = 1
  while (taken.has(String(number))) number++
  return number
}

interface StoryTextPaneProps {
  area: RefObject<HTMLTextAreaElement | null>
  storyId: string
  onClose: () => void
}

/**
 * Text and story are turned into each other here: typing is read into pieces and a story that goes
 * to the session, and a story changed elsewhere comes back as text.
 */
function StoryTextPane({ area, storyId, onClose }: StoryTextPaneProps) {
  const session = useDesignSession()
  const story = useDesign(({ design }) => design.stories?.[storyId]) ?? session.storyOf(storyId)
  const frames = useDesign(({ design }) => storyFrames(design, storyId).length)
  // Looks at the last frame, where text that fits nowhere else would show; a story without frames
  // counts as not full.
  const isFull = useDesign(({ design }) => storyFrames(design, storyId).at(-1)?.element.overset === true)
  // Holds only while its story is the very object that the design has. Once the design has another
  // one, the text below is derived from that instead, and this state stays unused until the next
  // change.
  const [typed, setTyped] = useState(() => typedOf(story))
  // What somebody types stays as it was typed; only what comes from elsewhere is written anew.
  const shown = typed.story === story ? typed : typedOf(story)

  const change = (text: string) => {
    // The pieces shown so far go along, so that what the plain signs cannot express is carried
    // over for the parts that did not change.
    const pieces = readSource(text, shown.pieces)
    // The same story object goes into the state and to the session, because shown compares the two
    // by identity; a copy would have the text rewritten under the typist's hands.
    const next = { text, pieces, story: storyOfPieces(pieces) }
    setTyped(next)
    // All typing in this story shares one run name, and leaving the field ends the run.
    session.changeStory(storyId, next.story, { run: `source ${storyId}` })
  }
  const addNote = () => {
    const { text } = shown
    const id = `[^${freeNote(text)}]`
    // The marker goes in at the caret, or at the end of the text if there is no textarea.
    const at = area.current?.selectionStart ?? text.length
    const marked = text.slice(0, at) + id + text.slice(at)
    // A blank line comes before the note in either case. "Hello world" with the caret at 5 becomes
    // "Hello[^1] world", a blank line, then "[^1]: ".
    const next = `${marked}${marked.endsWith('\n') ? '\n' : '\n\n'}${id}: `
    change(next)
    // Waits a frame, until the textarea has the new text; set earlier, the caret would stop at the
    // end of the old one. It ends up behind the colon, ready for the words of the note.
    requestAnimationFrame(() => {
      area.current?.focus()
      area.current?.setSelectionRange(next.length, next.length)
      area.current?.scrollTo({ top: area.current.scrollHeight })
    })
  }
  const notes = storyNotes(story).length
  return (
    <div className={styles.pane}>
      <textarea
        ref={area}
        aria-label="Text of the story"
        placeholder={PLACEHOLDER}
        value={shown.text}
        readOnly={session.readOnly}
        data-testid="design-story-source"
        onChange={(event) => change(event.target.value)}
        onBlur={() => session.endRun()}
        onKeyDown={(event) => event.stopPropagation()}
      />
      <p className={styles.facts}>
        {designTextStats(story).words.toLocaleString()} words flowing through {frames} {frames === 1 ? 'frame' : 'frames'}
        {notes > 0 && ` · ${notes} ${notes === 1 ? 'note' : 'notes'}`}
      </p>
      {isFull && (
        <div className={styles.full}>
          <SymbolIcon name="warning" size={16} />
          <p>The last frame is full — there is more text than the pages can hold.</p>
          <Button
            small
            disabled={session.readOnly}
            onClick={() => session.changeDesign((design) => addStoryPage(design, storyId), { selected: new Set() })}
          >
            Add a page and continue the story
          </Button>
        </div>
      )}
      <div className={styles.actions}>
        <Button
          small
          icon="superscript"
          disabled={session.readOnly}
          data-tip="Put a footnote marker here and its note at the foot of the frame"
          onClick={addNote}
        >
          Add a footnote
        </Button>
        <Button small data-tip="Finish with this story and close its pane" onClick={onClose}>
          Done
        </Button>
      </div>
      <p className={styles.help}>
        <code>###</code> heading, <code>-</code> bullet, <code>1.</code> numbered, <code>&gt;</code> quote, blank line for a new paragraph
      </p>
      <p className={styles.help}>
        A footnote is <code>[^1]</code> where the marker goes, and <code>[^1]: the note</code> on its own line. The note sets at the foot of
        whichever frame its marker lands in, and renumbers itself as the text moves.
      </p>
    </div>
  )
}
