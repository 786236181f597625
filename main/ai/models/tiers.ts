// The models for this device that the program knows, and which of them suits a computer.
import { readFileSync } from 'node:fs'
import { totalmem } from 'node:os'

export interface ModelFile {
  id: string
  /** Its folder among the models that ship with the application, and on the download server. */
  bundleId: string
  name: string
  file: string
  version: string
  sizeBytes: number
  sha256: string
  license: string
  licenseUrl: string
  sourceUrl: string
}
export interface LocalModelTier extends ModelFile {
  contextSize: number
  kvCache: string
  minRamGB: number
  recommendedRamGB: number
}
export interface EmbeddingModel extends ModelFile {
  /** Written beside every vector it made. */
  label: string
}

const APACHE = { license: 'Apache-2.0', licenseUrl: 'https://www.apache.org/licenses/LICENSE-2.0' }

export const LOCAL_MODEL_TIERS: readonly LocalModelTier[] = [
  {
    id: 'compact',
    bundleId: 'qwen3-4b-instruct-2507',
    name: 'Qwen3 4B Instruct',
    file: 'Qwen3-4B-Instruct-2507-Q4_K_M.gguf',
    version: '1',
    sizeBytes: 2_497_281_120,
    sha256: '3605803b982cb64aead44f6c1b2ae36e3acdb41d8e46c8a94c6533bc4c67e597',
    ...APACHE,
    sourceUrl: 'https://huggingface.co/unsloth/Qwen3-4B-Instruct-2507-GGUF/tree/a06e946bb6b655725eafa393f4a9745d460374c9',
    contextSize: 16_384,
    kvCache: 'q8_0',
    minRamGB: 8,
    recommendedRamGB: 8,
  },
]

export const LOCAL_EMBED_MODEL: EmbeddingModel = {
  id: 'embed',
  bundleId: 'nomic-embed-text-v1.5',
  name: 'nomic-embed-text v1.5',
  label: 'nomic-embed-text-v1.5',
  file: 'nomic-embed-text-v1.5.Q8_0.gguf',
  version: '1',
  sizeBytes: 146_146_432,
  sha256: '3e24342164b3d94991ba9692fdc0dd08e3fd7362e0aacc396a9a5c54a544c3b7',
  ...APACHE,
  sourceUrl: 'https://huggingface.co/nomic-ai/nomic-embed-text-v1.5-GGUF/tree/0188c9bf409793f810680a5a431e7b899c46104c',
}

interface Catalogue {
  tiers: readonly LocalModelTier[]
  embedding: EmbeddingModel
}
/** A test of the whole application brings small models along, as a file. */
function givenCatalogue(): Catalogue | null {
  const { ZV_TEST_MODELS: given, ZV_TEST_USER_DATA: underTest } = process.env
  return given && underTest ? (JSON.parse(readFileSync(given, 'utf8')) as Catalogue) : null
}
let catalogue: Catalogue = givenCatalogue() ?? { tiers: LOCAL_MODEL_TIERS, embedding: LOCAL_EMBED_MODEL }
export const modelCatalogue = (): Catalogue => catalogue
/** Small models in the place of the real ones. The answer puts those back. */
export function replaceCatalogue(other: Catalogue): () => void {
  const before = catalogue
  catalogue = other
  return () => {
    catalogue = before
  }
}

export const memoryGB = (): number => Math.round(totalmem() / 2 ** 30)

type Needs = Pick<LocalModelTier, 'minRamGB' | 'recommendedRamGB'>
export function recommendTier<T extends Needs>(tiers: readonly T[], ramGB: number): T | null {
  const best = [...tiers].sort((a, b) => b.recommendedRamGB - a.recommendedRamGB).find((tier) => tier.recommendedRamGB <= ramGB)
  return best ?? [...tiers].sort((a, b) => a.minRamGB - b.minRamGB).find((tier) => tier.minRamGB <= ramGB) ?? null
}

export const tierById = (id: unknown): LocalModelTier | null => catalogue.tiers.find((tier) => tier.id === id) ?? null

/** The chosen tier as long as this computer has the memory for it, else the one that suits it. */
export function tierFor(choice: string | null, ramGB = memoryGB()): LocalModelTier | null {
  const chosen = tierById(choice)
  return chosen && chosen.minRamGB <= ramGB ? chosen : recommendTier(catalogue.tiers, ramGB)
}
