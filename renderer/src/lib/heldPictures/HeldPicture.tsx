// A picture of any address: our own at once, one from elsewhere after a press on its site's name.
import type { ComponentProps } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { pageAddress } from '../link/pageAddress.ts'
import { fileAddressOf } from '../widgetFrame/fileAddress.ts'
import styles from './HeldPicture.module.css'
import { fetchPicture, isForeign, siteOf, useFetchedPictures } from './heldPictures.ts'

interface HeldPictureProps extends Omit<ComponentProps<'img'>, 'src'> {
  src: string
  /** It is kept from now on; whoever can change the content puts the stored address there. */
  onFetched?: (stored: string) => unknown
}

export function HeldPicture({ src, onFetched, className, alt = '', ...rest }: HeldPictureProps) {
  const fetched = useFetchedPictures((state) => state.stored[src])
  if (!isForeign(src) || fetched)
    return <img {...rest} alt={alt} className={className} src={pageAddress(fileAddressOf(fetched ?? src))} draggable={false} />
  const show = async () => {
    const stored = await fetchPicture(src)
    if (stored) onFetched?.(stored)
  }
  return (
    <span className={join(styles.held, className)}>
      <button
        type="button"
        data-tip={src}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => {
          event.stopPropagation()
          void show()
        }}
      >
        <SymbolIcon name="image" size={16} />
        <span>Show the picture from {siteOf(src)}</span>
      </button>
    </span>
  )
}
