// The people in Contacts.
import type { Contact, ContactPatch } from '../../../shared/records/contact.ts'
import { commaTexts, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, REFUSED } from '../mcp/checks.ts'
import { creatingTool, editingTool, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { page, text, toolError, written } from '../mcp/results.ts'
import { fields } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lets a caller list, add and edit contacts through text tools. A tool reads its loose arguments
 * as strings, checks them, hands the result to the deps and answers with text or an error. Adding
 * and editing share the list of detail fields below, in which an empty value is stored as null,
 * while a blank name is turned away by both.
 */
const DETAILS = ['email', 'phone', 'company', 'role', 'notes'] as const

/**
 * Without tags, fields gets false in that place, not a bare "tags=".
 */
const contactLine = ({ id, name, role, company, email, phone, tags }: Contact) =>
  fields(id, name, role, company, email, phone, tags.length > 0 && `tags=${tags.join(',')}`)

const listContacts = readTool({
  name: 'ombrix_list_contacts',
  title: 'List contacts',
  description: 'List people in Contacts with their details and ids. Read-only.',
  input: { query: string('Filter by name, email or company.'), limit: number('Max rows (default 100).'), offset },
  run(args, deps) {
    const query = str(args.query)
    const wanted = query.toLowerCase()
    // Empty parts are dropped before joining, so a missing email adds neither a word nor a double
    // space. "Ann" at "Acme" without an email is searched as "ann acme", and a query may run
    // across the parts. An empty query is included in any string, so it keeps the whole list.
    const contacts = deps.listContacts().filter(({ name, email, company }) =>
      [name, email, company]
        .filter((part) => part)
        .join(' ')
        .toLowerCase()
        .includes(wanted),
    )
    if (!contacts.length) return text(query ? `No contacts match "${query}".` : 'No contacts yet.')
    return text(page(contacts, args, { usual: 100, most: 500, line: contactLine }))
  },
})

const createContact = creatingTool({
  name: 'ombrix_create_contact',
  title: 'Add a contact',
  description: 'Add a person to Contacts.',
  input: {
    name: string(),
    email: string(),
    phone: string(),
    company: string(),
    role: string(),
    notes: string(),
    tags: string('Comma-separated.'),
  },
  required: ['name'],
  run(args, deps) {
    const name = str(args.name)
    if (!name) return toolError('ombrix_create_contact needs a name.')
    // A detail that is missing or empty goes in as null, the same form an edit uses to clear it.
    const details = Object.fromEntries(DETAILS.map((key) => [key, str(args[key]) || null]))
    const { id } = deps.createContact({ name, ...details, tags: commaTexts(args.tags) })
    return written(id, `Added contact ${id}: ${name}`)
  },
})

const updateContact = editingTool({
  name: 'ombrix_update_contact',
  title: 'Edit a contact',
  description: "Change a contact's details. Only what you pass changes.",
  input: {
    id: string(),
    name: string(),
    email: string(),
    phone: string(),
    company: string(),
    role: string(),
    notes: string(),
    tags: string('Comma-separated. Replaces the list.'),
  },
  required: ['id'],
  run(args, deps) {
    const id = str(args.id)
    if (!deps.getContact(id)) return toolError('No contact with that id.')
    const patch: ContactPatch = {}
    // The test is whether the key was passed, not whether it has a value: an omitted name leaves
    // patch.name undefined and gets past the next check, an emptied one is stopped there.
    if ('name' in args) patch.name = str(args.name)
    if (patch.name === '') return toolError('name cannot be emptied.')
    // Passing an empty string clears a detail to null; leaving the key out keeps the stored value.
    for (const key of DETAILS) if (key in args) patch[key] = str(args[key]) || null
    if ('tags' in args) patch.tags = commaTexts(args.tags)
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const contact = deps.updateContact(id, patch)
    // The contact was found above, so an update that returns nothing is reported as refused, not
    // as a wrong id.
    return contact ? written(id, `Updated contact ${id}: ${contact.name}`) : toolError(REFUSED)
  },
})

export const contactTools: readonly McpTool[] = [listContacts, createContact, updateContact]
