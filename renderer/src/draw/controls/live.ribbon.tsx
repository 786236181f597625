// What only one kind of object has: the figures of a live shape, the file of a picture. And what can be put in, while nothing is selected.
import type { DrawImage, DrawPathObject } from '../../../../shared/draw/doc/types.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { DEFAULT_CORNER } from '../../../../shared/draw/geometry/shapes.ts'
import { BarGroup } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { DrawCommandButton, useDraw } from '../shell/controls.tsx'
import styles from './controls.module.css'
import { NamedNumber } from './NamedNumber.tsx'
import { onlySelected, selectedObjects } from './selectionReads.ts'

const LIVE = new Set(['polygon', 'star', 'roundRect'])

function Live({ editor }: { editor: DrawEditor }) {
  const only = useDraw(editor, onlySelected)
  const isEmpty = useDraw(editor, (state) => !selectedObjects(state).length)
  if (only?.type === 'image') return <Picture editor={editor} image={only} />
  if (only?.type === 'path' && LIVE.has(only.shapeKind ?? '')) return <Shape editor={editor} shape={only} />
  return isEmpty ? <Insert editor={editor} /> : null
}

function Shape({ editor, shape }: { editor: DrawEditor; shape: DrawPathObject }) {
  const { cornerRadius, innerRatio = 0.5, shapeKind, sides } = shape
  const change = (figures: object) => editor.run('object.reshape', figures)
  const box = factsOf(shape).bounds
  const corner = cornerRadius ?? (box ? DEFAULT_CORNER * Math.min(box.w, box.h) : 0)
  const isStar = shapeKind === 'star'
  return (
    <>
      <hr />
      <BarGroup label="Shape">
        {shapeKind === 'roundRect' ? (
          <NamedNumber
            name="Corners"
            label="Corner radius"
            value={Math.round(corner)}
            min={0}
            width={36}
            suffix="px"
            onChange={(radius) => change({ cornerRadius: radius })}
          />
        ) : (
          <NamedNumber
            name={isStar ? 'Points' : 'Sides'}
            label={isStar ? 'Points' : 'Sides'}
            value={sides ?? (isStar ? 5 : 6)}
            min={3}
            max={60}
            width={32}
            onChange={(count) => change({ sides: Math.round(count) })}
          />
        )}
        {isStar && (
          <NamedNumber
            name="Inset"
            label="Inset (inner radius)"
            value={Math.round(innerRatio * 100)}
            min={5}
            max={95}
            width={32}
            suffix="%"
            onChange={(percent) => change({ innerRatio: percent / 100 })}
          />
        )}
      </BarGroup>
    </>
  )
}

function Picture({ editor, image }: { editor: DrawEditor; image: DrawImage }) {
  const asset = useDraw(editor, ({ doc }) => (Object.hasOwn(doc.assets, image.assetId) ? doc.assets[image.assetId] : undefined))
  const kind = asset?.mime.startsWith('image/') ? asset.mime.slice(6).replace('+xml', '').toUpperCase() : 'Picture'
  const size = asset?.w && asset.h ? `${asset.w} × ${asset.h} px, ` : ''
  const fact = `${kind}, ${size}placed at ${Math.round(image.w)} × ${Math.round(image.h)}`
  return (
    <>
      <hr />
      <BarGroup label="Image">
        <DrawCommandButton editor={editor} id="file.replaceImage" showLabel />
        <DrawCommandButton editor={editor} id="file.placeTemplate" showLabel />
        <span className={styles.fact} data-tip={fact}>
          {fact}
        </span>
      </BarGroup>
    </>
  )
}

const Insert = ({ editor }: { editor: DrawEditor }) => (
  <>
    <hr />
    <BarGroup label="Insert">
      {['file.place', 'file.placeTemplate', 'edit.insertSnippet', 'artboard.new'].map((id) => (
        <DrawCommandButton key={id} editor={editor} id={id} />
      ))}
    </BarGroup>
  </>
)
export default { id: 'live', tab: 'home', order: 30, render: (editor) => <Live editor={editor} /> } satisfies DrawRibbonGroup
