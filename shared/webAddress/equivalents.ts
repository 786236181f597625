// Pages on markets and news that no frame may show, and the widget of a chart site that tells the same.
import { toHttpUrl } from './toHttpUrl.ts'

export interface EquivalentEmbed {
  embedUrl: string
  provider: 'TradingView'
  label: string
  equivalent: true
}

function tradingViewWidget(name: string, own: object): string {
  const config = { width: '100%', height: '100%', colorTheme: 'light', isTransparent: false, locale: 'en', ...own }
  return `https://www.tradingview-widget.com/embed-widget/${name}/?locale=en#${encodeURIComponent(JSON.stringify(config))}`
}

const symbols = (title: string, list: Record<string, string>) => ({ title, symbols: Object.entries(list).map(([s, d]) => ({ s, d })) })
const MARKETS = [
  symbols('Indices', {
    'FOREXCOM:SPXUSD': 'S&P 500',
    'FOREXCOM:NSXUSD': 'Nasdaq 100',
    'FOREXCOM:DJI': 'Dow 30',
    'AMEX:IWM': 'Russell 2000 (IWM)',
  }),
  symbols('Energy', { 'TVC:USOIL': 'WTI crude', 'TVC:UKOIL': 'Brent crude', 'CAPITALCOM:NATURALGAS': 'Natural gas' }),
  symbols('Metals', { 'TVC:GOLD': 'Gold', 'TVC:SILVER': 'Silver', 'CAPITALCOM:COPPER': 'Copper' }),
  symbols('FX & crypto', { 'FX:EURUSD': 'EUR/USD', 'FX:USDJPY': 'USD/JPY', 'BITSTAMP:BTCUSD': 'Bitcoin' }),
  symbols('Grains', { 'CAPITALCOM:CORN': 'Corn', 'CAPITALCOM:WHEAT': 'Wheat' }),
]

const WIDGETS = {
  screener: tradingViewWidget('screener', {
    defaultColumn: 'overview',
    defaultScreen: 'most_capitalized',
    market: 'america',
    showToolbar: true,
  }),
  crypto: tradingViewWidget('crypto-mkt-screener', { defaultColumn: 'overview', screener_type: 'crypto_mkt', displayCurrency: 'USD' }),
  events: tradingViewWidget('events', { importanceFilter: '-1,0,1', countryFilter: 'us,eu,gb,jp,cn,au,ca' }),
  news: tradingViewWidget('timeline', { feedMode: 'market', market: 'stock', displayMode: 'regular' }),
  heatMap: tradingViewWidget('stock-heatmap', {
    dataSource: 'SPX500',
    grouping: 'sector',
    blockSize: 'market_cap_basic',
    blockColor: 'change',
    hasTopBar: true,
    isDataSetEnabled: true,
    isZoomEnabled: true,
    hasSymbolTooltip: true,
  }),
  markets: tradingViewWidget('market-overview', {
    dateRange: '1D',
    showChart: true,
    showSymbolLogo: true,
    showFloatingTooltip: true,
    tabs: MARKETS,
  }),
}

const EQUIVALENTS: readonly { host: RegExp; path: RegExp; label: string; embedUrl: string }[] = [
  { host: /^finviz\.com$/, path: /^\/screener(\.ashx|\/.*)?$/, label: 'stock screener', embedUrl: WIDGETS.screener },
  { host: /^finviz\.com$/, path: /^\/futures(\.ashx)?$/, label: 'markets board', embedUrl: WIDGETS.markets },
  { host: /^finviz\.com$/, path: /^\/map(\.ashx)?$/, label: 'stock heat map', embedUrl: WIDGETS.heatMap },
  { host: /^finviz\.com$/, path: /^\/news(\.ashx|\.php)?$/, label: 'market news', embedUrl: WIDGETS.news },
  { host: /^(coingecko|coinmarketcap)\.com$/, path: /^\/([a-z]{2}(-[a-z]{2})?)?$/, label: 'crypto market', embedUrl: WIDGETS.crypto },
  { host: /^investing\.com$/, path: /^\/economic-calendar$/, label: 'economic calendar', embedUrl: WIDGETS.events },
  { host: /^forexfactory\.com$/, path: /^\/calendar$/, label: 'economic calendar', embedUrl: WIDGETS.events },
  { host: /^news\.google\.com$/, path: /^\/((search|topics)\b.*)?$/, label: 'market news', embedUrl: WIDGETS.news },
  { host: /^reuters\.com$/, path: /^\/(business|markets)(\/[a-z-]+)?$/, label: 'market news', embedUrl: WIDGETS.news },
]

export function equivalentEmbedFor(text: unknown): EquivalentEmbed | null {
  const url = toHttpUrl(text)
  if (!url) return null
  const host = url.hostname.toLowerCase().replace(/^www\./, '')
  const path = url.pathname.replace(/\/+$/, '') || '/'
  const found = EQUIVALENTS.find((one) => one.host.test(host) && one.path.test(path))
  return found ? { embedUrl: found.embedUrl, provider: 'TradingView', label: `TradingView ${found.label}`, equivalent: true } : null
}
