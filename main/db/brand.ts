// The workspace's one brand kit.
import { isObject, parseJson } from '../../shared/records/common.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../../shared/records/document.ts'
import { sql, sqlValue } from './statements.ts'

const ROW_ID = 'default'

export function getBrandKit(): BrandKit {
  const stored = parseJson(sqlValue<[string], string | null>('SELECT kit_json FROM zv_brand_kit WHERE id = ?').get(ROW_ID))
  return { ...DEFAULT_BRAND_KIT, ...(isObject(stored) ? stored : {}) }
}

/** Once a kit has been saved, new documents follow it. */
export function hasBrandKit(): boolean {
  return sqlValue<[string], number>('SELECT 1 FROM zv_brand_kit WHERE id = ?').get(ROW_ID) === 1
}

export function saveBrandKit(kit: BrandKit): BrandKit {
  sql(
    `INSERT INTO zv_brand_kit (id, kit_json, updated_at) VALUES (?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET kit_json = excluded.kit_json, updated_at = excluded.updated_at`,
  ).run(ROW_ID, JSON.stringify(kit), Date.now())
  return getBrandKit()
}
