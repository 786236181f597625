// Draws what the catalogues name: its picture, or its icon when there is none or it does not load.
import { type CSSProperties, useState } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { solidIcon } from '../icons/solidIcon.ts'
import { join } from '../kit/join.ts'
import { ASSETS, type Asset, pickSource } from './assets.ts'
import { resolveEntityVisual } from './entityVisual.ts'

export interface EntityIconProps {
  kind: string
  id: string
  /** Pixels. */
  size?: number
  /** For pictures in colour, where they fill a tile. */
  tileSize?: number
  /** Without one it says nothing to assistive technology. */
  label?: string
  /** The icon to show without a picture, in place of the catalogue's. */
  fallback?: string
  fallbackClassName?: string
  fallbackFilled?: boolean
  glyphColor?: string
  className?: string
  style?: CSSProperties
}

export function EntityIcon(props: EntityIconProps) {
  const { kind, id, size = 20, tileSize, label, fallback, fallbackClassName, fallbackFilled, glyphColor, className, style } = props
  const [failed, setFailed] = useState<string | null>(null)
  const visual = resolveEntityVisual(kind, id)
  const asset = visual.asset ? ASSETS[visual.asset] : undefined
  const name = `${kind}:${id}`
  const named = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true }

  if (!asset?.sources.length || failed === name) {
    const icon = (
      <SymbolIcon
        name={solidIcon(fallback ?? visual.fallback)}
        size={size}
        filled={fallbackFilled}
        className={join(fallbackClassName, className)}
        style={style}
      />
    )
    return label ? <span {...named}>{icon}</span> : icon
  }

  const shown = tileSize && asset.style !== 'glyph' ? tileSize : size
  const source = pickSource(asset, shown * 2)
  const marks = { 'data-ombrix-icon': name, 'data-ombrix-style': asset.style }
  if (asset.style === 'glyph') {
    const mask = `${maskOf(asset, shown)} center / contain no-repeat`
    return (
      <span
        {...named}
        {...marks}
        data-ombrix-src={source?.url}
        className={join('ombrix-icon', 'ombrix-icon-glyph', className)}
        style={{
          display: 'inline-block',
          flex: 'none',
          width: shown,
          height: shown,
          background: glyphColor ?? 'var(--ombrix-glyph)',
          mask,
          ...style,
        }}
      />
    )
  }
  return (
    <img
      {...marks}
      src={source?.url}
      srcSet={asset.sources.map(({ url, size }) => `${url} ${size}w`).join(', ')}
      sizes={`${shown}px`}
      width={shown}
      height={shown}
      alt={label ?? ''}
      aria-hidden={label ? undefined : true}
      draggable={false}
      decoding="async"
      className={join('ombrix-icon', className)}
      style={{ flex: 'none', objectFit: 'contain', ...(asset.style === 'logo' && { borderRadius: 'var(--ombrix-logo-radius)' }), ...style }}
      onError={() => setFailed(name)}
    />
  )
}

const maskOf = (asset: Asset, shown: number) =>
  `image-set(${asset.sources.map(({ url, size }) => `url("${url}") ${Number((size / shown).toFixed(3))}x`).join(', ')})`
