// One product of the family: what it is, and the way into it.
import { findProduct } from '../lib/catalogue/suite.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { useViewStore } from '../lib/view/viewStore.ts'
import { ProductIcon } from './ProductIcon.tsx'
import { launchProduct, readinessOf } from './products.ts'
import styles from './Suite.module.css'
import { VoteButton } from './VoteButton.tsx'

export default function ProductPage({ productKey }: { productKey: string }) {
  const product = findProduct(productKey)
  const { goSuite } = useViewStore.getState()
  if (!product) {
    return (
      <div className={styles.page}>
        <EmptyState
          icon="help"
          title="That product is not in the catalog."
          action={<Button onClick={goSuite}>Back to OmbrixSuite</Button>}
        />
      </div>
    )
  }
  const { key, name, tagline, about, edges, insteadOf, planned = [] } = product
  const isReady = readinessOf(product) === 'ready'
  return (
    <div className={styles.page} data-testid="product-page">
      <article className={styles.product}>
        <Button tone="plain" icon="arrow_back" onClick={goSuite}>
          OmbrixSuite
        </Button>
        <header>
          <ProductIcon product={product} size={56} />
          <div>
            <h1>
              {name} <Chip tone={isReady ? 'good' : 'warn'}>{isReady ? 'Ready' : 'Soon'}</Chip>
            </h1>
            <b>{tagline}</b>
          </div>
        </header>
        <p>{about}</p>
        {isReady ? (
          <Button tone="primary" onClick={() => launchProduct(product)}>
            Open {name}
          </Button>
        ) : (
          <p className={styles.vote}>
            <VoteButton feature={key} size="large" /> We will notify you the moment it is ready to test.
          </p>
        )}
        <h2>{insteadOf ? `Why it beats ${insteadOf}` : 'Why it leads'}</h2>
        <ul>
          {edges.map((edge) => (
            <li key={edge}>
              <SymbolIcon name="check" size={16} />
              {edge}
            </li>
          ))}
        </ul>
        {planned.length > 0 && (
          <>
            <h2>What we are building</h2>
            <ul>
              {planned.map((line) => (
                <li key={line}>
                  <SymbolIcon name="schedule" size={16} />
                  {line}
                </li>
              ))}
            </ul>
          </>
        )}
      </article>
    </div>
  )
}
