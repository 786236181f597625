// The strip for the slide as a whole, and the one for what moves.
import { applyLayout, SLIDE_LAYOUTS } from '../../../../shared/slides/layouts.ts'
import { BUILTIN_THEMES, changeTheme } from '../../../../shared/slides/themes.ts'
import type { SlideTheme } from '../../../../shared/slides/types.ts'
import { BarColorSwatch, BarDialogButton, BarDropdownMenu, BarGroup, BarNumberInput, BarSelect, fontName } from '../../editorKit/index.ts'
import { NO_SELECTION, paletteOf, patchElement, Sign } from '../../elements/index.ts'
import { ENTRANCES, SLIDE_TRANSITIONS } from '../present/motion.ts'
import type { SlidesContext } from './context.ts'
import styles from './editor.module.css'
import { type SlidesSession, singleOf, slideOf, useSlides, useTheme } from './session.ts'

export const setLayout = (session: SlidesSession, layout: string) =>
  session.changeSlide((slide) => applyLayout(slide, layout, session.theme))
export const setTheme = (session: SlidesSession, theme: SlideTheme) => session.changeDeck(changeTheme(session.state.deck, theme))

export const ThemeSwatch = ({ theme: { background, accent } }: { theme: SlideTheme }) => (
  <i className={styles.swatch} style={{ background, boxShadow: `inset 0 0 0 3px ${accent}` }} />
)

function TransitionSelect({ session }: { session: SlidesSession }) {
  const value = useSlides((state) => slideOf(state)?.transition) ?? 'none'
  return (
    <BarSelect
      label="Slide transition"
      value={value}
      options={SLIDE_TRANSITIONS}
      width={130}
      onChange={(transition) => session.changeSlide((slide) => ({ ...slide, transition }))}
      testid="slides-transition"
    />
  )
}

export function SlideTab({ context: { session } }: { context: SlidesContext }) {
  const theme = useTheme()
  const layout = useSlides((state) => slideOf(state)?.layout) ?? 'title-content'
  const background = useSlides((state) => slideOf(state)?.background)
  const colour = background && background.type !== 'none' ? (background.color ?? theme.background) : theme.background
  return (
    <>
      <BarDropdownMenu
        icon="dashboard"
        label="Slide layout"
        valueLabel={SLIDE_LAYOUTS.find(({ id }) => id === layout)?.label ?? 'Layout'}
        items={SLIDE_LAYOUTS.map(({ id, label }) => ({ label, active: id === layout, run: () => setLayout(session, id) }))}
        testid="slides-layout"
      />
      <BarDropdownMenu
        icon="palette"
        label="Theme"
        valueLabel={theme.name}
        items={BUILTIN_THEMES.map((one) => ({
          label: one.name,
          preview: <ThemeSwatch theme={one} />,
          active: one.id === theme.id,
          run: () => setTheme(session, one),
        }))}
        testid="slides-theme"
      />
      <BarColorSwatch
        icon="format_paint"
        label="Slide background"
        value={colour}
        palette={paletteOf(theme)}
        onChange={(color) =>
          color && session.changeSlide((slide) => ({ ...slide, background: { type: 'solid', color } }), { run: 'background' })
        }
        testid="slides-background"
      />
      <TransitionSelect session={session} />
      <BarGroup label="Slide font (from the theme)" readOnlySafe>
        <span className={styles.fact} data-tip="Slide font, set by the theme" style={{ fontFamily: theme.fontHeading }}>
          Aa {fontName(theme.fontHeading)}
        </span>
      </BarGroup>
      <BarDialogButton
        icon="view_quilt"
        label="Layouts and themes"
        onOpen={() => session.togglePanel('layouts')}
        controls="shell-panel-layouts"
        testid="slides-layouts"
      />
    </>
  )
}

export function AnimationTab({ context: { session } }: { context: SlidesContext }) {
  const element = useSlides(singleOf)
  const count = useSlides((state) => state.selected.size)
  const off = element ? {} : { disabled: true, disabledReason: count ? 'Animate one element at a time.' : NO_SELECTION }
  const anim = element?.anim
  const setAnim = (next: typeof anim) => element && patchElement(session, element.id, { anim: next })
  return (
    <>
      <BarSelect
        label="Entrance animation"
        value={anim?.type ?? 'none'}
        options={ENTRANCES}
        width={130}
        onChange={(type) => setAnim(type === 'none' ? undefined : { ...anim, type })}
        testid="slides-entrance"
        {...off}
      />
      <Sign text="Order" />
      <BarNumberInput
        width={32}
        label="Play order (staggers several animations)"
        value={anim?.order ?? 0}
        min={0}
        max={99}
        onChange={(order) => anim && setAnim({ ...anim, order })}
        {...(!anim && { disabled: true, disabledReason: 'Choose an entrance animation first.' })}
      />
      <hr />
      <TransitionSelect session={session} />
    </>
  )
}
