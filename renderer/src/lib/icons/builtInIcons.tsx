// The system's own line icons: 24 by 24, drawn with round strokes alone.
import type { ReactNode } from 'react'

export const builtInIcons: Record<string, ReactNode> = {
  ai: (
    <>
      <path d="M11 4.5 12.9 9.6 18 11.5 12.9 13.4 11 18.5 9.1 13.4 4 11.5 9.1 9.6Z" />
      <path d="M18.5 3.5v4M16.5 5.5h4M18.5 16.5v4M16.5 18.5h4" />
    </>
  ),
  assemble: (
    <>
      <rect x="4" y="4" width="7" height="7" rx="1.5" />
      <rect x="4" y="14" width="7" height="6" rx="1.5" />
      <rect x="14" y="14" width="6" height="6" rx="1.5" />
      <path d="M17 4v6M14 7h6" />
    </>
  ),
  chat: (
    <>
      <path d="M5.5 5h13A1.5 1.5 0 0 1 20 6.5v8a1.5 1.5 0 0 1-1.5 1.5H11l-4.5 4v-4h-1A1.5 1.5 0 0 1 4 14.5v-8A1.5 1.5 0 0 1 5.5 5Z" />
      <path d="M8 9h8M8 12.2h5" />
    </>
  ),
  check: <path d="M5 12.5 10 17.5 19 7" />,
  'chevron-right': <path d="m9.5 6 6 6-6 6" />,
  design: (
    <>
      <path d="M12 4a8 8 0 1 0 0 16c1.4 0 2-.8 2-1.8 0-1.3-1-1.6-1-2.7 0-.9.7-1.5 1.6-1.5H17a3 3 0 0 0 3-3C20 7 16.4 4 12 4Z" />
      <path d="M8 12.5h.01M9.2 8.6h.01M13.4 7.6h.01M16.4 10h.01" strokeWidth="2.4" />
    </>
  ),
  discover: (
    <>
      <circle cx="12" cy="12" r="8" />
      <path d="m15.3 8.7-2 4.6-4.6 2 2-4.6Z" />
    </>
  ),
  exclude: <path d="M4 4h11v5H9v6H4ZM20 20H9v-5h6V9h5Z" fill="currentColor" />,
  home: (
    <>
      <path d="m4 11 8-6.8L20 11" />
      <path d="M6 9.6V18a1.5 1.5 0 0 0 1.5 1.5h9A1.5 1.5 0 0 0 18 18V9.6" />
      <path d="M10 19.3v-4.6h4v4.6" />
    </>
  ),
  intersect: (
    <>
      <path d="M9 15H4V4h11v5M15 9h5v11H9v-5" />
      <path d="M9 9h6v6H9Z" fill="currentColor" />
    </>
  ),
  meet: (
    <>
      <rect x="3.5" y="6.5" width="11.5" height="11" rx="2" />
      <path d="m15 10.7 5.5-3v8.6l-5.5-3" />
    </>
  ),
  mic: (
    <>
      <rect x="9" y="3.5" width="6" height="10.5" rx="3" />
      <path d="M5.8 11.5a6.2 6.2 0 0 0 12.4 0M12 17.7v2.8M9.2 20.5h5.6" />
    </>
  ),
  'minus-front': (
    <>
      <path d="M4 4h11v5H9v6H4Z" fill="currentColor" />
      <path d="M15 9h5v11H9v-5" strokeDasharray="0.1 3" />
    </>
  ),
  sign: (
    <>
      <path d="M4 15.5c2.5-7.5 6-11 7.3-9.8 1.5 1.4-3.6 7.7-2.6 9 .9 1.1 2.7-2.6 4-2 1 .5-.3 2.2.7 2.7 1.2.6 2.3-1.6 3.6-1.4 1 .1 1 1.4 3 1.4" />
      <path d="M4 19.5h16" />
    </>
  ),
  templates: (
    <>
      <rect x="4" y="4" width="16" height="16" rx="2" />
      <path d="M4 9.5h16M10 9.5V20" />
    </>
  ),
  unite: <path d="M4 4h11v5h5v11H9v-5H4Z" fill="currentColor" />,
  vault: (
    <>
      <rect x="4" y="4" width="16" height="15" rx="2" />
      <circle cx="12" cy="11.5" r="3.2" />
      <path d="M12 8.3V6.8M12 16.2v-1.5M15.2 11.5h1.5M7.3 11.5h1.5M7 19v1.5M17 19v1.5" />
    </>
  ),
}
