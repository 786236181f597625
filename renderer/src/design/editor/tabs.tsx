// The strips of a design: words, places, the page as a whole, and the brand.
import { changeShown, shownOf } from '../../../../shared/design/changes.ts'
import { moveToLayer } from '../../../../shared/design/layers.ts'
import { assignMaster } from '../../../../shared/design/masters.ts'
import { designLayers, layerOfElement, masterForPage } from '../../../../shared/design/pages.ts'
import { changeStyle, shownStyle, styleIdOf, styleSheetOf, stylesOf } from '../../../../shared/design/paragraphStyles.ts'
import { kindOfBlock, type StoryBlockKind, setStoryBlockKind, setStoryStyle } from '../../../../shared/design/story/edits.ts'
import { swatchesOf } from '../../../../shared/design/swatches.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import {
  BarColorSwatch,
  BarDropdownMenu,
  BarFontSizeInput,
  BarGroup,
  BarNumberInput,
  BarSelect,
  BarToggle,
  FontPicker,
  type RibbonTab,
} from '../../editorKit/index.ts'
import {
  ArrangeTab,
  canStyleText,
  FrameGroup,
  NO_SELECTION,
  paletteOf,
  patchElement,
  Sign,
  TextControls,
  typeTabs,
} from '../../elements/index.ts'
import type { DesignContext } from './context.ts'
import { CommandControl } from './controls.tsx'
import styles from './editor.module.css'
import { chosenOf, type DesignSession, singleOf, storyAtHand, useDesign, useDesignSession } from './session.ts'

type Tab = RibbonTab<DesignContext>

function usePalette(): readonly string[] {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const own = swatchesOf(design, session.kit).map(({ color }) => color.toLowerCase())
  return [...new Set([...own, ...paletteOf(session.theme)])].slice(0, 24)
}

const BLOCKS: readonly { value: StoryBlockKind; label: string }[] = [
  { value: 'paragraph', label: 'Paragraph' },
  { value: 'title', label: 'Title' },
  { value: 'heading1', label: 'Heading 1' },
  { value: 'heading2', label: 'Heading 2' },
  { value: 'heading3', label: 'Heading 3' },
  { value: 'bullet', label: 'Bulleted list' },
  { value: 'ordered', label: 'Numbered list' },
  { value: 'quote', label: 'Quote' },
]
const STORY_SIZES = [8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 24, 28, 32, 40, 48, 64]
const SIDES = [
  ['left', 'Align left'],
  ['center', 'Align centre'],
  ['right', 'Align right'],
  ['justify', 'Justify'],
] as const

/** The text of a story looks as its styles say: what is set here goes for every text of that style. */
function StoryControls({ storyId }: { storyId: string }) {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const place = useDesign((state) => state.story?.selection.focus)
  const palette = usePalette()
  const story = session.storyOf(storyId)
  const block = place && story.blocks[place.block]
  const sheet = styleSheetOf(design, session.kit)
  // Without a caret it is the running text.
  const styleId = styleIdOf(block ?? story.blocks.find(({ kind }) => kind === 'paragraph'), sheet)
  const style = shownStyle(design, styleId, session.kit)
  const all = stylesOf(design, session.kit)
  const name = all.find(({ id }) => id === styleId)?.name ?? 'Body'
  const set = (props: Parameters<typeof changeStyle>[2]['props'], run: string) =>
    session.changeDesign((one) => changeStyle(one, styleId, props ? { props } : {}, session.kit), { run: `${run} ${styleId}` })
  const off = place ? {} : { disabled: true, disabledReason: 'Double-click the text to choose a paragraph.' }
  return (
    <>
      <BarSelect
        label="What this paragraph is"
        value={kindOfBlock(block) ?? 'paragraph'}
        options={BLOCKS}
        width={124}
        testid="design-block"
        onChange={(kind) => {
          if (!place) return
          const { doc, caret } = setStoryBlockKind(story, place, kind as StoryBlockKind)
          session.changeStory(storyId, doc, { caret })
        }}
        {...off}
      />
      <BarSelect
        label="Paragraph style"
        value={styleId}
        options={all.map(({ id, name: label }) => ({ value: id, label }))}
        width={110}
        testid="design-style"
        onChange={(id) => place && session.changeStory(storyId, setStoryStyle(story, place, id))}
        {...off}
      />
      <hr />
      <BarGroup label={`Looks of “${name}”`}>
        <FontPicker
          compact
          allowDefault={false}
          value={style.fontFamily ?? ''}
          onChange={(fontFamily) => set({ fontFamily }, 'font')}
          testid="design-style-font"
        />
        <BarFontSizeInput
          label={`Size of “${name}”`}
          value={Math.round(style.fontSize * 10) / 10}
          min={6}
          max={400}
          presets={STORY_SIZES}
          onChange={(fontSize) => set({ fontSize }, 'size')}
          testid="design-style-size"
        />
        <BarToggle icon="format_bold" label={`Bold “${name}”`} pressed={style.bold === true} onChange={(bold) => set({ bold }, 'bold')} />
        <BarToggle
          icon="format_italic"
          label={`Italic “${name}”`}
          pressed={style.italic === true}
          onChange={(italic) => set({ italic }, 'italic')}
        />
        <BarColorSwatch
          icon="format_color_text"
          label={`Colour of “${name}”`}
          value={style.color}
          palette={palette}
          onChange={(color) => color && set({ color }, 'colour')}
        />
        {SIDES.map(([align, label]) => (
          <BarToggle
            key={align}
            icon={`format_align_${align}`}
            label={label}
            pressed={style.align === align}
            onChange={() => set({ align }, 'align')}
          />
        ))}
      </BarGroup>
    </>
  )
}

function HomeTab({ context }: { context: DesignContext }) {
  const storyId = useDesign(storyAtHand)
  const count = useDesign((state) => state.selected.size)
  const session = useDesignSession()
  const hasText = useDesign(() => canStyleText(session))
  if (storyId) return <StoryControls storyId={storyId} />
  if (!count) {
    return (
      <>
        <PageColour />
        <span className={styles.hint}>Select something to format it, or pick a tool on the left to add something.</span>
      </>
    )
  }
  return (
    <>
      {hasText && <TextControls />}
      {hasText && <hr />}
      <FrameGroup />
      <CommandControl id="duplicate" context={context} />
      <CommandControl id="delete" context={context} />
    </>
  )
}

function PageColour() {
  const session = useDesignSession()
  const background = useDesign(({ design }) => shownOf(design).background)
  const palette = usePalette()
  return (
    <BarGroup label="Page">
      <BarColorSwatch
        icon="format_paint"
        label="Background"
        value={background.type === 'none' ? '#ffffff' : (background.color ?? '#ffffff')}
        palette={palette}
        onChange={(color) =>
          color &&
          session.changeDesign((design) => changeShown(design, () => ({ background: { type: 'solid', color } })), { run: 'background' })
        }
        testid="design-background"
      />
    </BarGroup>
  )
}

const WRAPS = { none: 'No wrap', square: 'Wrap around' } as const
const STANDOFF = 12

function LayerAndWrap() {
  const session = useDesignSession()
  const layers = useDesign(({ design }) => designLayers(design))
  const first = useDesign((state) => chosenOf(state)[0]) as DesignElement | undefined
  const { mode = 'none', offset = STANDOFF } = first?.wrap ?? {}
  const off = first ? {} : { disabled: true, disabledReason: NO_SELECTION }
  const setWrap = (wrap: { mode: 'none' | 'square'; offset?: number }, run?: string) =>
    session.changeElements(
      (elements) => elements.map((element) => (session.selected.has(element.id) ? { ...element, wrap } : element)),
      run ? { run } : {},
    )
  return (
    <BarGroup label="Layer and wrap">
      <BarSelect
        label="Layer"
        value={first ? layerOfElement(first) : 'base'}
        options={layers.map(({ id, name }) => ({ value: id, label: name }))}
        onChange={(id) =>
          session.changeElements((elements) => moveToLayer(elements as DesignElement[], session.selected, id) as typeof elements)
        }
        testid="design-layer"
        {...off}
      />
      <BarDropdownMenu
        icon="wrap_text"
        label="Text wrap"
        valueLabel={WRAPS[mode]}
        items={(['none', 'square'] as const).map((one) => ({
          label: WRAPS[one],
          active: mode === one,
          run: () => {
            setWrap(one === 'square' ? { mode: one, offset } : { mode: one })
            if (one === 'square') tellWhatWraps(session)
          },
        }))}
        testid="design-wrap"
        {...off}
      />
      <Sign text="Standoff" />
      <BarNumberInput
        label="Standoff"
        width={32}
        min={0}
        value={mode === 'square' ? offset : undefined}
        onChange={(next) => setWrap({ mode: 'square', offset: next }, 'standoff')}
        {...off}
      />
    </BarGroup>
  )
}

const MASTERLESS = ''
function PageTab({ context }: { context: DesignContext }) {
  const { session } = context
  const design = useDesign((state) => state.design)
  const page = design.pages[design.activePage]
  const own = masterForPage(design, page)?.id ?? MASTERLESS
  return (
    <>
      <PageColour />
      <CommandControl id="add-page" context={context} showLabel />
      <CommandControl id="duplicate-page" context={context} />
      <CommandControl id="del-page" context={context} />
      <hr />
      <BarSelect
        label="Master of this page"
        value={own}
        width={110}
        options={[{ value: MASTERLESS, label: 'No master' }, ...(design.masters ?? []).map(({ id, name }) => ({ value: id, label: name }))]}
        onChange={(id) => session.changeDesign((one) => assignMaster(one, one.activePage, id || null))}
        testid="design-master"
      />
      <CommandControl id="edit-master" context={context} showLabel />
      <CommandControl id="insert-page-number" context={context} showLabel />
      <hr />
      <CommandControl id="facing" context={context} showLabel />
      <CommandControl id="guides" context={context} showLabel />
      <CommandControl id="layout" context={context} />
    </>
  )
}

function BrandTab({ context }: { context: DesignContext }) {
  return (
    <>
      <CommandControl id="brand" context={context} showLabel dialog />
      <CommandControl id="apply-brand" context={context} showLabel />
      <CommandControl id="insert-logo" context={context} showLabel />
      <CommandControl id="swatches" context={context} showLabel />
    </>
  )
}

export const DESIGN_TABS: readonly Tab[] = [
  { id: 'home', label: 'Home', render: (context) => <HomeTab context={context} /> },
  {
    id: 'arrange',
    label: 'Arrange',
    render: () => (
      <>
        <LayerAndWrap />
        <hr />
        <ArrangeTab />
      </>
    ),
  },
  { id: 'page', label: 'Page', render: (context) => <PageTab context={context} /> },
  { id: 'brand', label: 'Brand', render: (context) => <BrandTab context={context} /> },
  ...typeTabs<DesignContext>(<WrapToggle />),
]

/** Pictures are what text mostly runs around. */
function WrapToggle() {
  const session = useDesignSession()
  const element = useDesign(singleOf) as DesignElement | undefined
  if (!element) return null
  return (
    <BarToggle
      icon="wrap_text"
      label="Wrap text around"
      showLabel
      pressed={element.wrap?.mode === 'square'}
      onChange={(on) => wrapAround(session, element, on)}
      testid="design-wrap-around"
    />
  )
}
function wrapAround(session: DesignSession, { id, wrap }: DesignElement, on: boolean): void {
  patchElement(session, id, { wrap: on ? { mode: 'square', offset: wrap?.offset ?? STANDOFF } : { mode: 'none' } })
  if (on) tellWhatWraps(session)
}
function tellWhatWraps(session: DesignSession): void {
  if (!session.elements.some((element) => 'storyId' in element && element.storyId))
    session.tell('Only the text of linked frames runs around it.')
}
