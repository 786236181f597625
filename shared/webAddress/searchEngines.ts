// The search engines the user can choose from. The first one serves for an unknown choice.
export interface SearchEngine {
  id: string
  label: string
  description: string
  /** The results page; the query follows. */
  results: string
}

export const SEARCH_ENGINES: readonly SearchEngine[] = [
  { id: 'duckduckgo', label: 'DuckDuckGo', description: 'Keeps no record of you', results: 'https://duckduckgo.com/?q=' },
  { id: 'google', label: 'Google', description: 'The widest index', results: 'https://www.google.com/search?q=' },
  { id: 'bing', label: 'Bing', description: 'Strong at pictures', results: 'https://www.bing.com/search?q=' },
  { id: 'brave', label: 'Brave Search', description: 'An index of its own', results: 'https://search.brave.com/search?q=' },
  { id: 'ecosia', label: 'Ecosia', description: 'Plants trees', results: 'https://www.ecosia.org/search?q=' },
  { id: 'startpage', label: 'Startpage', description: 'Google results without a trace', results: 'https://www.startpage.com/do/search?q=' },
]

export const findSearchEngine = (id: string): SearchEngine =>
  SEARCH_ENGINES.find((engine) => engine.id === id) ?? (SEARCH_ENGINES[0] as SearchEngine)

export const searchAddress = (query: string, engineId: string) => findSearchEngine(engineId).results + encodeURIComponent(query.trim())
