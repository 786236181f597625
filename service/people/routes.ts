// What a window needs to begin a call.
import { createHmac } from 'node:crypto'
import type { CallServers } from '../../shared/service/people.ts'
import type { Service } from '../context.ts'
import { type Routes, route } from '../http.ts'

const HOUR = 3600

export function routes({ settings: { turnUrl, turnSecret } }: Service): Routes {
  return {
    'GET /calls/servers': route({
      needs: 'self',
      // The relay checks the password by the secret that it shares with us; after an hour it opens nothing any more.
      run: async ({ account }): Promise<CallServers> => {
        if (!turnUrl || !turnSecret) return { ok: true, iceServers: [] }
        const username = `${Math.floor(Date.now() / 1000) + HOUR}:${account}`
        const credential = createHmac('sha1', turnSecret).update(username).digest('base64')
        return { ok: true, iceServers: [{ urls: turnUrl.split(/[\s,]+/).filter(Boolean), username, credential }] }
      },
    }),
  }
}
