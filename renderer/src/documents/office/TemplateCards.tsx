// Documents to begin with, as pictures: all of them, or those of one application.
import type { DocType } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { emitDocumentCreate } from '../../lib/storeKit/syncEmitter.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { noteMadeHere } from '../../lib/stores/madeHere.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './TemplateCards.module.css'
import { OFFICE_TEMPLATES, type OfficeTemplate } from './templates.ts'

async function create({ docType, label, body }: OfficeTemplate) {
  try {
    await typeIntoNext(async () => {
      const document = await api.documents.create({ docType, title: label, body: body() })
      noteMadeHere(document.id)
      emitDocumentCreate(document)
      useViewStore.getState().goDocument(document.id)
    })
    await useDocumentsStore.getState().refresh()
  } catch (error) {
    console.error('[documents] a template could not be used', error)
    showNotice({ text: 'The new document could not be saved. Please try again.', icon: 'error' })
  }
}

export const templatesOf = (docType?: DocType): readonly OfficeTemplate[] =>
  OFFICE_TEMPLATES.filter((template) => !docType || template.docType === docType)

export const TemplateCards = ({ docType }: { docType?: DocType }) => (
  <ul className={styles.templates}>
    {templatesOf(docType).map((template) => (
      <li key={template.label}>
        <button type="button" className={styles.template} onClick={() => void create(template)}>
          <span className={styles.preview} data-type={template.docType} aria-hidden="true">
            {template.preview.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: empty cells have no other identity
              <i key={index}>{line}</i>
            ))}
          </span>
          <b>{template.label}</b>
          <small>Create</small>
        </button>
      </li>
    ))}
  </ul>
)
