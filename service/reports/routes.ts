// Usage and crash reports of those who turned them on, and votes for what should come next.
import type { Service } from '../context.ts'
import { type Asked, type Routes, route } from '../http.ts'
import { flag, json, listOf, maybe } from '../input.ts'
import { Refusal } from '../rights.ts'

const MOST_REPORT = { bytes: 2 * 2 ** 20, sentence: 'This report is too large.' }
const MOST_FEATURE = 100

export function routes({ query }: Service): Routes {
  async function keep(account: string, kind: 'usage' | 'crash', consent: unknown, reports: unknown[]) {
    if (consent !== true) throw new Refusal(403, 'Reports are taken only from those who turned them on.')
    await query('insert into reports select $1, $2, $3, unnest($4::text[])', [
      account,
      kind,
      Date.now(),
      reports.map((report) => JSON.stringify(report)),
    ])
    return { ok: true }
  }
  const countOf = async (feature: string) =>
    (await query<{ count: number }>('select count(*)::int as count from votes where feature = $1', [feature]))[0]?.count ?? 0
  const featureOf = ({ params }: Pick<Asked, 'params'>) => (params.feature ?? '').slice(0, MOST_FEATURE)

  return {
    'POST /telemetry': route({
      takes: {
        consent: json,
        appVersion: json,
        platform: json,
        widgetTotal: json,
        widgetsByKind: json,
        taskCount: json,
        folderCount: json,
        focusSessions: json,
        focusMinutes: json,
        aiCalls: json,
        aiInputTokens: json,
        aiOutputTokens: json,
        aiEstCostUsd: json,
        onboardingCoreCompleted: json,
        onboardingModules: json,
      },
      needs: 'self',
      most: MOST_REPORT,
      run: ({ account, body: { consent, ...summary } }) => keep(account, 'usage', consent, [summary]),
    }),
    'POST /crash': route({
      takes: { consent: json, crashes: listOf(json, 100) },
      needs: 'self',
      most: MOST_REPORT,
      run: ({ account, body }) => keep(account, 'crash', body.consent, body.crashes),
    }),
    // Turning a switch off deletes what it had sent.
    'PUT /account/privacy': route({
      takes: { usageData: maybe(flag), crashReports: maybe(flag) },
      needs: 'self',
      run: async ({ account, body }) => {
        const off = [...(body.usageData === false ? ['usage'] : []), ...(body.crashReports === false ? ['crash'] : [])]
        await query('delete from reports where account = $1 and kind = any($2)', [account, off])
        await query(`insert into preferences values ($1, 'privacy', $2) on conflict (account, key) do update set value = excluded.value`, [
          account,
          JSON.stringify(body),
        ])
        return { ok: true }
      },
    }),

    'GET /features/votes': route({
      needs: 'self',
      run: async ({ account }) => {
        const rows = await query<{ feature: string; count: number; mine: boolean }>(
          'select feature, count(*)::int as count, bool_or(account = $1) as mine from votes group by feature',
          [account],
        )
        const counts = Object.fromEntries(rows.map(({ feature, count }) => [feature, count]))
        return { ok: true, counts, mine: rows.filter(({ mine }) => mine).map(({ feature }) => feature) }
      },
    }),
    'POST /features/:feature/vote': route({
      needs: 'self',
      run: async (asked) => {
        await query('insert into votes values ($1, $2) on conflict do nothing', [featureOf(asked), asked.account])
        return { ok: true, count: await countOf(featureOf(asked)) }
      },
    }),
    'DELETE /features/:feature/vote': route({
      needs: 'self',
      run: async (asked) => {
        await query('delete from votes where feature = $1 and account = $2', [featureOf(asked), asked.account])
        return { ok: true, count: await countOf(featureOf(asked)) }
      },
    }),
  }
}
