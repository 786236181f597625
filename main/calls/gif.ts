import type { gif } from '../../bridge/families/gif.ts'
import { fetchGif, searchGifs } from '../web/gifs.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof gif> = { search: (query) => searchGifs(query), fetch: fetchGif }
