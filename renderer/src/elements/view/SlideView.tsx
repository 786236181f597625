// A whole slide to look at, at any width.
import { memo, type ReactNode, useMemo } from 'react'
import { inFront } from '../../../../shared/slides/arrange.ts'
import { slideInk } from '../../../../shared/slides/ink.ts'
import { fillToCss } from '../../../../shared/slides/paint.ts'
import { SLIDE_H, SLIDE_W, type Slide, type SlideElement, type SlideTheme } from '../../../../shared/slides/types.ts'
import { ensureOfficeFont } from '../../editorKit/index.ts'
import { ElementView } from './ElementView.tsx'
import styles from './view.module.css'

interface SlideViewProps {
  slide: Slide
  theme: SlideTheme
  width: number
  /** Of the page, where it is none of a deck. */
  size?: { w: number; h: number }
  /** In place of the bare element, such as one that comes in. */
  wrap?: (element: SlideElement, index: number, view: ReactNode) => ReactNode
}

export const slideBackground = (slide: Pick<Slide, 'background'>, theme: SlideTheme): string =>
  fillToCss(slide.background) ?? theme.background

export function useSlideFonts(slide: Pick<Slide, 'elements'>, theme: SlideTheme) {
  useMemo(() => {
    const own = slide.elements.flatMap((element) => (element.type === 'text' && element.fontFamily ? [element.fontFamily] : []))
    for (const family of new Set([theme.fontHeading, theme.fontBody, ...own])) ensureOfficeFont(family)
  }, [slide.elements, theme])
}

const SLIDE_SIZE = { w: SLIDE_W, h: SLIDE_H }

export const SlideView = memo(function SlideView({ slide, theme, width, size: { w, h } = SLIDE_SIZE, wrap }: SlideViewProps) {
  const scale = width / w
  useSlideFonts(slide, theme)
  return (
    <div className={styles.slide} style={{ width, height: h * scale, background: slideBackground(slide, theme) }}>
      <div
        className={styles.layer}
        style={{
          width: w,
          height: h,
          scale: String(scale),
          color: slideInk(slide, theme),
          fontFamily: theme.fontBody,
          // Of words without a size of their own, as on paper.
          fontSize: theme.bodyStyle.fontSize,
        }}
        inert
      >
        {slide.elements.length ? (
          inFront(slide.elements).map((element, index) => {
            const view = <ElementView key={element.id} element={element} />
            return wrap ? wrap(element, index, view) : view
          })
        ) : (
          <Outline slide={slide} theme={theme} />
        )}
      </div>
    </div>
  )
})

/** Of a slide that has only its first words yet. */
function Outline({ slide: { title, bullets = [] }, theme }: { slide: Slide; theme: SlideTheme }) {
  const lines = bullets.filter((text) => text.trim())
  if (!title && !lines.length) return null
  return (
    <div className={styles.outline}>
      <p style={{ fontSize: theme.titleStyle.fontSize, fontWeight: 700 }}>{title}</p>
      <ul style={{ fontSize: theme.bodyStyle.fontSize }}>
        {lines.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </div>
  )
}
