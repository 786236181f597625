// What a browser opens. GET /share/<token> stands with the links, since the application reads them at the same address.
import type { Service } from '../context.ts'
import { type Routes, route } from '../http.ts'
import { pagesOf } from './pages.ts'
import { showSignIn, takeSignIn } from './signIn.ts'

export function routes(service: Service): Routes {
  const pages = pagesOf(service)
  return {
    'GET /share/:token/pictures/:widget': route({
      needs: 'nobody',
      run: ({ params }) => pages.linkPicture(params.token ?? '', params.widget ?? ''),
    }),
    'GET /use/:token': route({
      needs: 'nobody',
      run: ({ params, search, address }) => {
        service.limits.page(address)
        return pages.usable(params.token ?? '', search.get('view'))
      },
    }),
    'GET /use/:token/files/:file': route({
      needs: 'nobody',
      run: ({ params }) => pages.bundledFile(params.token ?? '', params.file ?? ''),
    }),
    'GET /live/:token': route({
      needs: 'nobody',
      run: ({ params, address }) => {
        service.limits.page(address)
        return pages.live(params.token ?? '')
      },
    }),
    'GET /live/:token/revision': route({ needs: 'nobody', run: ({ params }) => pages.revision(params.token ?? '') }),
    'GET /live/:token/assets/:asset': route({ needs: 'nobody', run: ({ params }) => pages.asset(params.token ?? '', params.asset ?? '') }),
    'GET /live/:token/captures/:asset': route({
      needs: 'nobody',
      run: ({ params }) => pages.capture(params.token ?? '', params.asset ?? ''),
    }),
    'GET /sign-in': route({ needs: 'nobody', run: async (asked) => showSignIn(asked) }),
    'POST /sign-in': route({ needs: 'nobody', run: (asked) => takeSignIn(service, asked) }),
  }
}
