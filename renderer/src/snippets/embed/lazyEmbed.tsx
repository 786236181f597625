// The live view of a saved piece, loaded when the first one is shown.
import { lazy, Suspense } from 'react'
import type { SnippetEmbedProps } from './SnippetEmbedView.tsx'

const View = lazy(() => import('./SnippetEmbedView.tsx'))

export const SnippetEmbed = (props: SnippetEmbedProps) => (
  <Suspense>
    <View {...props} />
  </Suspense>
)
