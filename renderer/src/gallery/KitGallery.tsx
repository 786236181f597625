// Every component of the kit in its states, side by side. What looks wrong here looks wrong everywhere.
import type { CSSProperties, ReactNode } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Avatar } from '../lib/kit/Avatar.tsx'
import { Button, type ButtonTone } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { DialogSurface } from '../lib/kit/Dialog.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { TextField } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Kbd } from '../lib/kit/Kbd.tsx'
import { MenuLine, MenuRow, MenuSurface, MenuTitle } from '../lib/kit/Menu.tsx'
import { Notice } from '../lib/kit/Notice.tsx'
import { SectionLabel } from '../lib/kit/SectionLabel.tsx'
import { Bone } from '../lib/kit/Skeleton.tsx'
import { TooltipSurface } from '../lib/kit/Tooltip.tsx'
import { type Tone, toneStyle } from '../lib/kit/tones.ts'
import { Choices, More } from './Controls.tsx'
import styles from './KitGallery.module.css'
import { Openers } from './Openers.tsx'
import { Pieces } from './Pieces.tsx'

const none = () => {}
const looks = [undefined, 'hover', 'press', 'focus'] as const
const buttons: [ButtonTone, string][] = [
  ['primary', 'Save'],
  ['normal', 'Save'],
  ['plain', 'Save'],
  ['soft', 'Draft'],
]
const people = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444']
const names = ['Ada', 'Maya', 'Kit', 'Jo', 'Ria', 'Tom', 'Sol', 'Ona']
const queues = ['To Do', 'Review', 'Decide', 'Respond', 'Meet', 'Discuss', 'Remember', 'Know']
const queueColours = ['#0ea5e9', '#8b5cf6', '#f59e0b', '#14b8a6', '#10b981', '#6366f1', '#eab308', '#64748b']
const tones: Tone[] = [
  'red',
  'rose',
  'pink',
  'fuchsia',
  'purple',
  'violet',
  'indigo',
  'sky',
  'cyan',
  'teal',
  'emerald',
  'lime',
  'amber',
  'orange',
  'stone',
]

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.part}>
    <SectionLabel className={styles.title}>{title}</SectionLabel>
    {children}
  </section>
)
const Line = ({ style, children }: { style?: CSSProperties; children: ReactNode }) => (
  <div className={styles.line} style={style}>
    {children}
  </div>
)

export default function KitGallery() {
  return (
    <div className={styles.scroll}>
      <div className={styles.kit}>
        <Part title="Menus, questions, notices">
          <Line>
            <Openers />
          </Line>
        </Part>
        <Part title="Buttons: rest, hover, pressed, focus, off">
          {buttons.map(([tone, words]) => (
            <Line key={tone}>
              {looks.map((look) => (
                <Button key={look ?? 'rest'} tone={tone} data-look={look}>
                  {words}
                </Button>
              ))}
              <Button tone={tone} disabled>
                {words}
              </Button>
            </Line>
          ))}
          <Line>
            <Button tone="danger">Delete everywhere</Button>
            <Button icon="add">New desk</Button>
            <IconButton icon="edit" label="Edit" />
            <IconButton icon="edit" label="Edit" data-look="hover" />
            <IconButton icon="edit" label="Edit" on />
            <IconButton icon="edit" label="Edit" disabled />
          </Line>
        </Part>

        <Part title="Fields">
          <Line style={{ display: 'grid', gridTemplateColumns: '1fr 1fr', alignItems: 'start' }}>
            <TextField label="Title" value="Studio opening" onChange={none} />
            <TextField label="Room" value="Mill La" onChange={none} data-look="focus" />
            <TextField label="Estimate" value="soon" onChange={none} error="Give a number of minutes." />
            <TextField label="Due" value="" onChange={none} placeholder="No date" hint="Only if someone waits for it." />
          </Line>
          <Choices />
        </Part>

        <Part title="Labels, people, notices">
          <Line>
            <Chip>Draft</Chip>
            <Chip tone="accent">Now</Chip>
            <Chip tone="good">Done</Chip>
            <Chip tone="warn">Today</Chip>
            <Chip tone="bad">2d overdue</Chip>
            <Kbd>Ctrl K</Kbd>
          </Line>
          <Line style={{ gap: 5 }}>
            {people.map((colour, k) => (
              <Avatar key={colour} name={names[k] ?? ''} colour={colour} />
            ))}
            <span style={{ marginLeft: 8 }}>
              <TooltipSurface>Back</TooltipSurface>
            </span>
          </Line>
          <Line style={{ gap: 5, maxWidth: 290 }}>
            {queues.map((queue, k) => (
              <Chip key={queue} tint={queueColours[k]}>
                {queue}
              </Chip>
            ))}
          </Line>
          <Line>
            <Notice action={{ label: 'Undo', run: none }} onClose={none}>
              Moved to “Mill Lane”
            </Notice>
          </Line>
          <Line>
            <Notice tone="warn" onClose={none}>
              Could not add that to the desk.
            </Notice>
          </Line>
        </Part>

        <Part title="Type">
          <p style={{ font: 'var(--type-display)', letterSpacing: '-0.02em' }}>Display 28</p>
          <p style={{ font: 'var(--type-heading)', letterSpacing: '-0.01em' }}>Heading 20</p>
          <p style={{ font: 'var(--type-title)' }}>Title 16</p>
          <p style={{ font: 'var(--type-read)' }}>Reading 14: notes, messages, answers</p>
          <p style={{ font: 'var(--type-strong)' }}>Strong 13: titles of widgets and cards</p>
          <p>Body 13: rows, menus, fields</p>
          <p style={{ font: 'var(--type-small)', color: 'var(--text-3)' }}>Small 12: times, hints, second lines</p>
          <p style={{ font: 'var(--type-tiny)', color: 'var(--text-3)' }}>Tiny 11: labels, table heads, footer</p>
        </Part>

        <Part title="Surfaces and tones">
          <div className={styles.swatches}>
            {['canvas', 'chrome', 'surface', 'surface-sunken', 'surface-raised'].map((role) => (
              <span key={role} style={{ background: `var(--${role})` }}>
                {role.replace('surface-', '')}
              </span>
            ))}
          </div>
          <Line style={{ marginTop: 14, gap: 5 }}>
            {tones.map((tone) => (
              <SymbolIcon key={tone} name="folder" size={22} style={toneStyle(tone)} />
            ))}
          </Line>
          <Line style={{ gap: 6 }}>
            {people.map((colour, k) => (
              <span key={colour} className={styles.series} style={{ background: `var(--series-${k + 1})` }} />
            ))}
          </Line>
          <Line style={{ display: 'grid', gap: 9 }}>
            <Bone width="40%" />
            <Bone />
            <Bone width="85%" />
          </Line>
        </Part>

        <Part title="Nothing here yet">
          <EmptyState
            className={styles.tight}
            icon="meeting_room"
            title="No rooms yet"
            action={
              <Button tone="primary" iconEnd="arrow_forward">
                New room
              </Button>
            }
          >
            A room keeps the desks of one thing together.
          </EmptyState>
        </Part>

        <Part title="Dialog">
          <div className={`desk-paper ${styles.stage}`}>
            <div className="zv-scrim" style={{ position: 'absolute', zIndex: 'auto' }}>
              <DialogSurface
                title="Remove section “Kiln”?"
                width={360}
                actions={
                  <>
                    <Button>Cancel</Button>
                    <Button tone="danger">Remove section</Button>
                  </>
                }
              >
                Its 3 work widgets will remain on the canvas.
              </DialogSurface>
            </div>
          </div>
        </Part>

        <Part title="Menu">
          <div className={`desk-paper ${styles.stage}`}>
            <MenuSurface style={{ position: 'absolute', left: 60, top: 16, width: 250 }}>
              <MenuTitle>View</MenuTitle>
              <MenuRow label="Canvas" checked />
              <MenuRow label="Columns" icon="view_column" end="Ctrl 2" active />
              <MenuRow label="Table" icon="table" end="No rows yet" disabled />
              <MenuLine />
              <MenuRow label="Share…" icon="share" />
              <MenuRow label="Move to Trash" icon="delete" danger />
            </MenuSurface>
          </div>
        </Part>
        <Pieces />
        <More />
      </div>
    </div>
  )
}
