// The pages of a PDF under each other. Only those near the view are drawn.
import { useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import styles from './files.module.css'

interface PageSize {
  width: number
  height: number
}

export function PdfPreview({ fileId, title }: { fileId: string; title: string }) {
  const [pages, setPages] = useState<PageSize[] | null>(null)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    let isHere = true
    api.files.pdfPages(fileId).then(
      (sizes) => isHere && (sizes.length ? setPages(sizes) : setFailed(true)),
      () => isHere && setFailed(true),
    )
    return () => {
      isHere = false
    }
  }, [fileId])
  if (failed) return <p className={styles.message}>This PDF could not be loaded on this device.</p>
  if (!pages) return <p className={styles.message}>Loading PDF…</p>
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the pages are scrolled by keyboard
    <section className={styles.pages} tabIndex={0} aria-label={title}>
      {pages.map((size, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pages are known by their number
        <PdfPage key={at} fileId={fileId} number={at + 1} of={pages.length} size={size} />
      ))}
    </section>
  )
}

function PdfPage({ fileId, number, of, size }: { fileId: string; number: number; of: number; size: PageSize }) {
  const place = useRef<HTMLDivElement>(null)
  const [near, setNear] = useState(false)
  const [picture, setPicture] = useState<string | null>(null)
  useEffect(() => {
    const element = place.current
    if (!element) return
    const observer = new IntersectionObserver(([entry]) => setNear(entry?.isIntersecting ?? false), { rootMargin: '100%' })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  useEffect(() => {
    const element = place.current
    if (!near || !element) return
    let address: string | null = null
    let isHere = true
    const sharp = (element.clientWidth || size.width) * devicePixelRatio * 1.5
    const edge = Math.round(sharp * Math.max(1, size.height / size.width))
    api.files
      .pdfPage(fileId, number, edge)
      .then((png) => {
        if (!png || !isHere) return
        address = URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' }))
        setPicture(address)
      })
      .catch((error: unknown) => console.error('[file-widget] a page could not be drawn', error))
    return () => {
      isHere = false
      if (address) URL.revokeObjectURL(address)
      setPicture(null)
    }
  }, [near, fileId, number, size])
  return (
    <div ref={place} className={styles.page} style={{ aspectRatio: `${size.width} / ${size.height}` }}>
      {picture && <img src={picture} alt={`Page ${number} of ${of}`} draggable={false} />}
    </div>
  )
}
