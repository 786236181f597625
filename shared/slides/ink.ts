// The colour of words on a slide that have none of their own.
import { contrastRatio, readableTextOn } from '../colours.ts'
import type { Slide, SlideTheme } from './types.ts'

const LEAST_CONTRAST = 3

/** That of the theme, unless the slide has a ground of its own on which nobody could read it. */
export function slideInk({ background }: Pick<Slide, 'background'>, { textColor }: SlideTheme): string {
  const ground = background?.type === 'solid' && /^#[\da-f]{6}$/i.test(background.color ?? '') ? background.color : undefined
  return !ground || contrastRatio(textColor, ground) >= LEAST_CONTRAST ? textColor : readableTextOn(ground)
}
