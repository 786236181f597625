// The content of a card, loaded when the first one of its kind is shown.
import { type ComponentType, lazy, Suspense } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { tileLoader } from '../layout/offered.ts'
import type { TileProps } from '../types.ts'
import styles from './TileBody.module.css'

const components = new Map<string, ComponentType<TileProps> | null>()
function componentOf(widget: string) {
  let component = components.get(widget)
  if (component === undefined) {
    const load = tileLoader(widget)
    component = load && lazy(load)
    components.set(widget, component)
  }
  return component
}

export function TileBody({ widget, ...props }: TileProps & { widget: string }) {
  const Component = componentOf(widget)
  return (
    <div className={styles.body}>
      {Component ? (
        <ErrorBoundary scope="piece">
          <Suspense fallback={<div className={styles.paper} aria-busy="true" />}>
            <Component {...props} />
          </Suspense>
        </ErrorBoundary>
      ) : (
        <p className={styles.paper}>{homeWidgetDef(widget).name} cannot be shown on this device. Its menu has other cards.</p>
      )}
    </div>
  )
}
