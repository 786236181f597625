// Files, pictures and folders on a desk.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { isPlaying } from '../kit/playing.ts'
import { hostOf, readFileContent } from './fileContent.ts'
import styles from './files.module.css'
import { readGallery } from './galleryContent.ts'

const MOST = 12

const PICTURE = /\.(png|jpe?g|gif|webp|avif|svg)$/i

/** The title is the file's name, which says whether there is a picture to show. */
const FilePreview: WidgetKindBody['preview'] = ({ widget }) => {
  const content = readFileContent(widget.content)
  if (content.kind === 'stored' && PICTURE.test(widget.title)) {
    return <img className={styles.still} src={pageAddress(`zv-file://${content.id}`)} alt="" loading="lazy" draggable={false} />
  }
  const name = widget.title || (content.kind === 'link' ? hostOf(content.address) : 'No file yet')
  return (
    <div className={styles.atRest}>
      <SymbolIcon name={content.kind === 'link' ? 'link' : 'draft'} size={28} />
      <span>{name}</span>
    </div>
  )
}

const GalleryPreview: WidgetKindBody['preview'] = ({ widget }) => (
  <div className={styles.tiles}>
    {readGallery(widget.content)
      .slice(0, MOST)
      .map((id) => (
        <img key={id} src={pageAddress(`zv-file://${id}`)} alt="" loading="lazy" draggable={false} />
      ))}
  </div>
)

export const kinds: WidgetKindBody[] = [
  { kind: 'file', load: () => import('./FileWidget.tsx'), preview: FilePreview, keepMounted: ({ id }) => isPlaying(id) },
  { kind: 'gallery', load: () => import('./GalleryWidget.tsx'), preview: GalleryPreview },
  { kind: 'drive', load: () => import('./DriveWidget.tsx') },
]
