// The tools in the order in which agents see them: what reads, what was said in meetings, then what writes.
const named = (prefix: string, names: string) => names.split(' ').map((name) => `${prefix}_${name}`)

export const TOOL_ORDER: readonly string[] = [
  ...named(
    'ombrix',
    `search list_desks read_desk list_work_items get_work_item list_documents read_document list_tables table_rows list_knowledge
      list_templates list_wires list_meetings list_reports list_decisions list_forms list_projects list_contacts list_mail read_mail
      list_files read_file calendar list_flows`.replace(/\s+/g, ' '),
  ),
  ...named('recall', 'search meeting recent_meetings'),
  ...named(
    'ombrix',
    `create_work_item set_work_item_state create_desk create_knowledge create_document create_widget_file update_widget_file
      create_table create_widget add_table_row create_time_block add_table_column update_table_column create_contact update_contact
      create_wire update_wire snooze_work_item create_template create_flow update_flow create_meeting create_report create_decision
      create_form update_work_item update_document add_table_rows update_table_row update_knowledge update_widget update_desk
      update_time_block draft_email run_flow`.replace(/\s+/g, ' '),
  ),
]
