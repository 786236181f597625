// The web applications offered when the user connects one.

export interface ConnectedAppPreset {
  id: string
  title: string
  url: string
  icon: string
  color: string
  category: 'Comms' | 'Productivity' | 'Dev' | 'AI' | 'Media' | 'Design'
}

const preset = (
  id: string,
  title: string,
  icon: string,
  color: string,
  category: ConnectedAppPreset['category'],
  url: string,
): ConnectedAppPreset => ({ id, title, url, icon, color, category })

export const CONNECTED_APP_PRESETS: readonly ConnectedAppPreset[] = [
  preset('gmail', 'Gmail', 'mail', '#ea4335', 'Comms', 'https://mail.google.com/'),
  preset('gcal', 'Google Calendar', 'event', '#4285f4', 'Productivity', 'https://calendar.google.com/'),
  preset('gdrive', 'Google Drive', 'cloud', '#0f9d58', 'Productivity', 'https://drive.google.com/'),
  preset('notion', 'Notion', 'description', '#000000', 'Productivity', 'https://www.notion.so/'),
  preset('trello', 'Trello', 'view_kanban', '#0079bf', 'Productivity', 'https://trello.com/'),
  preset('todoist', 'Todoist', 'checklist', '#e44332', 'Productivity', 'https://app.todoist.com/'),
  preset('slack', 'Slack', 'forum', '#611f69', 'Comms', 'https://app.slack.com/client'),
  preset('discord', 'Discord', 'forum', '#5865f2', 'Comms', 'https://discord.com/app'),
  preset('whatsapp', 'WhatsApp', 'chat', '#25d366', 'Comms', 'https://web.whatsapp.com/'),
  preset('github', 'GitHub', 'code', '#24292f', 'Dev', 'https://github.com/'),
  preset('linear', 'Linear', 'linear_scale', '#5e6ad2', 'Dev', 'https://linear.app/'),
  preset('jira', 'Jira', 'bug_report', '#0052cc', 'Dev', 'https://home.atlassian.com/'),
  preset('claude', 'Claude', 'smart_toy', '#cc785c', 'AI', 'https://claude.ai/'),
  preset('chatgpt', 'ChatGPT', 'smart_toy', '#10a37f', 'AI', 'https://chatgpt.com/'),
  preset('gemini', 'Gemini', 'auto_awesome', '#4796e3', 'AI', 'https://gemini.google.com/'),
  preset('spotify', 'Spotify', 'music_note', '#1db954', 'Media', 'https://open.spotify.com/'),
  preset('ytmusic', 'YouTube Music', 'library_music', '#ff0000', 'Media', 'https://music.youtube.com/'),
  preset('youtube', 'YouTube', 'smart_display', '#ff0000', 'Media', 'https://www.youtube.com/'),
  preset('figma', 'Figma', 'design_services', '#a259ff', 'Design', 'https://www.figma.com/files'),
  preset('miro', 'Miro', 'space_dashboard', '#ffd02f', 'Design', 'https://miro.com/app/dashboard/'),
]
