// The page of the whole family: what there is, and where the user's own things stand.
import { SUITE_FAMILIES, SUITE_PRODUCTS, type SuiteProduct } from '../lib/catalogue/suite.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { join } from '../lib/kit/join.ts'
import { Kbd } from '../lib/kit/Kbd.tsx'
import { startNewDeskFlow } from '../lib/services/newDesk.ts'
import { accountName } from '../lib/services/personName.ts'
import { isToolOn } from '../lib/services/toolSwitches.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { hasScreen } from '../lib/view/screen.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { greetingAt } from './greeting.ts'
import { ProductIcon } from './ProductIcon.tsx'
import { readinessOf } from './products.ts'
import styles from './Suite.module.css'
import { VoteButton } from './VoteButton.tsx'
import { YourWorkspace } from './YourWorkspace.tsx'

function ProductTile({ product }: { product: SuiteProduct }) {
  const { key, name, tagline } = product
  const isReady = readinessOf(product) === 'ready'
  return (
    <li className={join(styles.tile, !isReady && styles.waiting)}>
      <button type="button" className={styles.into} onClick={() => useViewStore.getState().goProduct(key)}>
        <ProductIcon product={product} size={24} />
        <span className={styles.about}>
          <b>{name}</b>
          <small>{tagline}</small>
        </span>
        {!isReady && <Chip tone="warn">Soon</Chip>}
      </button>
      {!isReady && (
        <footer>
          Upvote to prioritise <VoteButton feature={key} />
        </footer>
      )}
    </li>
  )
}

function Hero({ product }: { product: SuiteProduct }) {
  const view = useViewStore.getState()
  const explore = () => view.goProduct(product.key)
  return (
    <section className={styles.hero}>
      <button type="button" className={styles.explore} onClick={explore}>
        <ProductIcon product={product} size={44} />
        <span>
          <h2>{product.name}</h2>
          <b>{product.tagline}</b>
          <p>{product.about}</p>
        </span>
      </button>
      <div>
        <Button tone="primary" onClick={() => view.goOmbriDesk('desk')}>
          Open my desk
        </Button>
        <Button onClick={() => startNewDeskFlow()}>New desk</Button>
        {hasScreen('marketplace') && <Button onClick={view.goMarketplace}>Templates</Button>}
        <Button onClick={view.goAllTasks}>All desks</Button>
        {isToolOn('calendar') && <Button onClick={view.goCalendar}>Calendar</Button>}
        <Button tone="plain" onClick={explore}>
          Explore
        </Button>
      </div>
    </section>
  )
}

export default function SuiteHome() {
  const account = useAccountStore((state) => state.account)
  const name = account && accountName(account)
  const desk = SUITE_PRODUCTS.find(({ key }) => key === 'ombridesk')
  const isWaiting = SUITE_PRODUCTS.some((product) => readinessOf(product) !== 'ready')
  return (
    <div className={styles.page} data-testid="suite-home">
      <header className={styles.title}>
        <h1>OmbrixSuite</h1>
        {name && (
          <span>
            · {greetingAt(new Date().getHours())}, {name}
          </span>
        )}
        <p>Everything your team needs to create, run, and grow. One connected workspace, built to leave Microsoft and Google behind.</p>
      </header>
      <button type="button" className={styles.search} onClick={() => useViewStore.getState().goSearch()}>
        <SymbolIcon name="search" size={18} />
        <span>Search anything in Ombrix</span>
        <Kbd>{navigator.platform.startsWith('Mac') ? '⌘K' : 'Ctrl K'}</Kbd>
      </button>
      {desk && <Hero product={desk} />}
      {SUITE_FAMILIES.map((family) => {
        const products = SUITE_PRODUCTS.filter(({ group }) => group === family.key)
        if (!products.length) return null
        return (
          <section key={family.key} className={styles.family}>
            <header>
              <h2 className={styles[family.key]}>{family.name}</h2>
              <p>{family.tagline}</p>
            </header>
            <ul>
              {products.map((product) => (
                <ProductTile key={product.key} product={product} />
              ))}
            </ul>
          </section>
        )
      })}
      {isWaiting && (
        <p className={styles.quiet}>
          Greyed products are on the way. Upvote the ones you want first, and we will tell you the moment they are ready to test.
        </p>
      )}
      <YourWorkspace />
    </div>
  )
}
