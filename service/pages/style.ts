// How shared pages look: the colours and measures of the application's own window, light or dark as the visitor's system is.

const LIGHT = `--canvas:#f1f2f4;--mark:rgb(28 25 23/.11);--surface:#fff;--sunken:#f5f5f6;--text:#1c1917;--text-2:#57534e;--text-3:#6b6560;--icon:#86807b;
--edge:rgb(28 25 23/.08);--firm:rgb(28 25 23/.16);--field:rgb(28 25 23/.24);--accent:#7c3aed;--accent-hover:#6d28d9;--link:#6d28d9;--bad:#b3261e;--bad-wash:#fcebe9;
--shadow:0 0 0 1px rgb(28 25 23/.06),0 1px 2px rgb(28 25 23/.05),0 3px 10px rgb(28 25 23/.035);
--amber:#8a5f21;--emerald:#297a58;--indigo:#59649f;--cyan:#00768a;--teal:#007974;--rose:#97505a`
const DARK = `--canvas:#131117;--mark:rgb(255 255 255/.09);--surface:#201e23;--sunken:#19171c;--text:#e7e5e4;--text-2:#c2bebd;--text-3:#a8a29e;--icon:#949095;
--edge:rgb(255 255 255/.08);--firm:rgb(255 255 255/.16);--field:rgb(255 255 255/.24);--link:#c4b5fd;--bad:#f2998f;--bad-wash:#3a2221;
--shadow:0 0 0 1px rgb(255 255 255/.06),0 1px 2px rgb(0 0 0/.3),0 4px 12px rgb(0 0 0/.2);
--amber:#d1a978;--emerald:#82c1a2;--indigo:#a2aee4;--cyan:#72bed1;--teal:#71c2bc;--rose:#df9ca4`

export const STYLE = `:root{color-scheme:light dark;${LIGHT}}
@media(prefers-color-scheme:dark){:root{${DARK}}}
*{box-sizing:border-box}
body,h1,h2,h3,h4,h5,h6,p,ul,ol,pre,blockquote,figure{margin:0;padding:0}
body{min-height:100vh;display:flex;flex-direction:column;background:var(--canvas);color:var(--text);font:400 13px/20px -apple-system,BlinkMacSystemFont,"Segoe UI Variable Text","Segoe UI","Adwaita Sans",Inter,"Ubuntu Sans",Cantarell,"Noto Sans","Liberation Sans",system-ui,sans-serif}
a{color:var(--link)}
:focus-visible{outline:2px solid var(--accent);outline-offset:2px}
.cut{overflow:hidden;text-overflow:ellipsis;white-space:nowrap}
.quiet{color:var(--text-3)}
.top{position:sticky;top:0;z-index:1;display:flex;align-items:center;gap:8px;height:56px;padding:0 16px;background:var(--surface);box-shadow:0 1px 0 var(--edge)}
.top svg{flex:none}
.top>div{flex:1;min-width:0;margin-left:4px}
.top h1{font-size:13px;font-weight:600;line-height:20px}
.top p{color:var(--text-3);font-size:12px;line-height:16px}
.button{display:inline-flex;align-items:center;justify-content:center;flex:none;height:30px;padding:0 12px;border:0;border-radius:6px;background:none;color:var(--text-2);font:inherit;font-weight:600;text-decoration:none;cursor:pointer}
.button.main{background:var(--accent);color:#fff}
.button.main:hover{background:var(--accent-hover)}
.short{display:none}
main{flex:1;overflow:auto;background:radial-gradient(circle,var(--mark) .9px,transparent 1.5px) -10px -10px/20px 20px}
.name{padding:20px 20px 0;font-size:16px;font-weight:600;line-height:24px}
.about{max-width:calc(70ch + 40px);padding:12px 20px 0;color:var(--text-2)}
.name+.about{padding-top:4px}
.desk{position:relative;width:var(--w);height:var(--h);min-width:100%}
.widget{position:absolute;left:var(--x);top:var(--y);width:var(--w);height:var(--h);display:flex;flex-direction:column;border-radius:8px;background:var(--surface);box-shadow:var(--shadow);overflow:hidden}
.widget>header{display:flex;align-items:center;gap:7px;flex:none;height:34px;padding:0 12px;font-weight:600}
.widget>header svg{flex:none;width:16px;height:16px}
.widget>div{flex:1;min-height:0;padding:2px 14px 14px;overflow:auto}
.widget>div:first-child{padding-top:12px}
.section{background:none;box-shadow:inset 0 0 0 1px var(--firm)}
.words{font-size:14px;line-height:22px}
.words>*+*,.art p+p{margin-top:8px}
.words p,.sticky p{white-space:pre-line}
div>ul,div>ol,li>ul,li>ol,article>ul{padding-left:20px}
h1{font-size:20px;line-height:28px}
h2,h3{font-size:16px;line-height:24px}
h4,h5,h6{font-size:14px;line-height:22px}
.words>*+:is(h1,h2,h3,h4){margin-top:16px}
pre{padding:8px 10px;border-radius:6px;background:var(--sunken);font:12px/20px ui-monospace,"SF Mono","Cascadia Mono",monospace;white-space:pre-wrap;overflow-wrap:anywhere}
blockquote{padding-left:12px;border-left:3px solid var(--firm);color:var(--text-2)}
hr{border:0;border-top:1px solid var(--edge)}
ul:has(>.task){padding:0!important;list-style:none}
.task{display:flex;align-items:center;gap:10px;min-height:31px;font-size:13px;line-height:20px}
.task small{margin-left:auto;color:var(--text-2);font-size:11px;white-space:nowrap}
.tick{flex:none;width:16px;height:16px;border:1.5px solid var(--icon);border-radius:50%}
.tick.on{border:0;background:var(--icon) url('data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16"%3E%3Cpath d="m4.5 8.2 2.4 2.4 4.6-5" fill="none" stroke="white" stroke-width="1.7"/%3E%3C/svg%3E')}
.done>:not(.tick){color:var(--text-3);text-decoration:line-through}
.widget>.flush{padding:0}
table{width:100%;border-collapse:collapse;font-size:13px;line-height:20px}
th{height:28px;padding:0 12px;background:var(--sunken);color:var(--text-3);font-size:11px;font-weight:500;text-align:left}
td{height:31px;padding:4px 12px;border-top:1px solid var(--edge)}
.grid th{position:sticky;top:0}
.grid tbody tr:first-child td{border-top:0}
.grid .num{text-align:right;font-variant-numeric:tabular-nums}
.sticky{background:var(--paper,#fef08a);color:#3b3410}
.sticky>div{padding:30px 14px 12px!important;font:400 19px/24px "Patrick Hand","Segoe Print","Bradley Hand","Chalkboard SE",-apple-system,"Segoe UI",system-ui,sans-serif}
.sticky .task{min-height:0;font:inherit}
.sticky .tick{border-color:currentcolor}.sticky .done>:not(.tick){color:inherit}
.kept{flex-direction:row;align-items:center;justify-content:center;gap:8px;padding:0 14px;height:min(var(--h),44px);background:none;box-shadow:inset 0 0 0 1px var(--firm);color:var(--text-3);font-size:12px;line-height:16px}
.kept svg{flex:none;width:16px;height:16px}
.full{display:block;width:100%}
img.full{height:100%;object-fit:contain}
.sheet,.diagram,.widget>div>svg,.paper>svg{display:block;width:100%;height:auto}
.widget>div>svg:only-child:not(.diagram){max-height:100%}
.sheet+.sheet,.slide+.slide{margin-top:10px}
.art{position:relative;overflow:hidden;color:#1c1917}
.diagram rect{fill:var(--sunken);stroke:var(--field)}
.diagram line{stroke:var(--icon);stroke-width:1.5}
.diagram text{fill:var(--text);font-size:13px;text-anchor:middle}
.capture{width:100%;height:100%;border:0;background:#fff}
.shot{display:block;height:100%}.shot img{display:block;width:100%;height:100%;object-fit:cover;object-position:top}
.top nav{display:flex;gap:2px;padding:2px;border-radius:8px;background:var(--sunken)}
.top nav a{padding:3px 10px;border-radius:6px;color:var(--text-2);text-decoration:none}
.top nav a[aria-current]{background:var(--surface);color:var(--text);box-shadow:var(--shadow)}
.desk.columns{width:auto;height:auto;padding:20px;columns:320px;column-gap:16px}
.columns .widget{position:relative;left:auto;top:auto;width:auto;height:auto;max-height:80vh;margin-bottom:16px;break-inside:avoid}
.columns .widget:has(.capture,.shot){height:var(--h)}.columns .section{display:none}.columns .kept{min-height:44px}
.chart svg{display:block;width:100%;height:auto}.chart svg>rect:first-child{fill:none}.chart text{fill:var(--text-3)}.chart path[stroke]{stroke:var(--edge)}
.board{display:flex;gap:16px;align-items:start;padding:20px;overflow-x:auto}.board>section{flex:none;width:320px;max-width:calc(100vw - 40px)}.board .name{margin:0 0 12px}
.figures{display:grid;grid-template-columns:repeat(auto-fit,minmax(130px,1fr));gap:14px 20px}
.figures strong{display:block;font-size:26px;font-weight:600;line-height:34px;font-variant-numeric:tabular-nums}.figures span{color:var(--text-3);font-size:12px}
.figures svg{display:block;width:100%;height:36px;margin-top:6px}.figures path{fill:none;stroke:var(--accent);stroke-width:2;vector-effect:non-scaling-stroke}
.large{font-size:28px;font-weight:600;line-height:36px;font-variant-numeric:tabular-nums}
.paper{width:min(100% - 32px,820px);margin:24px auto;padding:32px 40px;border-radius:8px;background:var(--surface);box-shadow:var(--shadow)}
.paper details{border-top:1px solid var(--edge)}
.paper details details{margin-left:16px}
.paper summary{padding:8px 0;font-weight:600;cursor:pointer}
.message{width:min(100% - 32px,380px);margin:12vh auto;padding:28px;border-radius:12px;background:var(--surface);box-shadow:var(--shadow)}
.message h1{font-size:20px;font-weight:600;line-height:28px}
.message p{margin-top:8px;color:var(--text-2)}
.message .button{width:100%;margin-top:20px;height:34px}
label{display:block;margin-top:14px;font-weight:500}
input{width:100%;height:34px;margin-top:4px;padding:0 10px;border:1px solid var(--field);border-radius:6px;background:var(--surface);color:inherit;font:inherit}
.message .wrong{padding:8px 10px;border-radius:6px;background:var(--bad-wash);color:var(--bad)}
@media(prefers-color-scheme:dark){.sticky{background:oklch(from var(--paper,#fef08a) .76 min(c,.09) h);color:#221d08}}
@media(max-width:720px){
.long{display:none}.short{display:inline}.top .other{display:none}
.desk{display:flex;flex-direction:column;gap:12px;width:auto;height:auto;padding:12px}
.widget{position:relative;left:auto;top:auto;width:auto;height:auto;max-height:80vh}
.widget:has(.capture){height:60vh}
.sticky{min-height:110px}.section{display:none}.kept{min-height:44px}
.paper{width:100%;margin:0;padding:20px;border-radius:0}}
@media print{.top{position:static}.button{display:none}}`

/** Drawn for 24 by 24, in the tone of their kind. */
const ICONS = {
  note: ['amber', 'M5 4h14v10l-5 6H5zM14 20v-6h5'],
  tasks: ['emerald', 'm4 7 2 2 3-4M12 7h8M4 16l2 2 3-4M12 16h8'],
  chart: ['indigo', 'M6 20v-8M12 20V4M18 20v-5'],
  table: ['cyan', 'M4 5h16v14H4zM4 10h16M10 10v9'],
  site: ['teal', 'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18M3 12h18M12 3c-5 6-5 12 0 18M12 3c5 6 5 12 0 18'],
  picture: ['rose', 'M4 5h16v14H4zM4 16l5-5 4 4 3-3 4 4M15.500 9h.01'],
  file: ['indigo', 'M6 3h8l4 4v14H6zM14 3v4h4'],
  diagram: ['cyan', 'M9 3h6v5H9zM4 16h6v5H4zM14 16h6v5h-6zM12 8v4M7 16v-4h10v4'],
} as const
const KINDS: Record<string, keyof typeof ICONS> = {
  ...{ 'task-list': 'tasks', 'task-link': 'tasks', chart: 'chart', 'stat-card': 'chart', metrics: 'chart', table: 'table', sheet: 'table' },
  ...{ webview: 'site', gdoc: 'site', gsheet: 'site', gslide: 'site', 'location-map': 'site' },
  ...{
    image: 'picture',
    gallery: 'picture',
    video: 'picture',
    slides: 'picture',
    design: 'picture',
    draw: 'picture',
    'image-gen': 'picture',
  },
  ...{ file: 'file', pdf: 'file', doc: 'file', 'living-doc': 'file', map: 'diagram', diagram: 'diagram', mindmap: 'diagram' },
}
const drawing = (path: string, tone: string) =>
  `<svg viewBox="0 0 24 24" fill="none" stroke="var(--${tone})" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="${path}"/></svg>`
export function iconOf(kind: string): string {
  const [tone, path] = ICONS[(Object.hasOwn(KINDS, kind) && KINDS[kind]) || 'note']
  return drawing(path, tone)
}
export const LOCK = drawing('M6 11h12v9H6zM8.500 11V8a3.500 3.500 0 0 1 7 0v3', 'icon')
export const MARK = `<svg width="20" height="20" viewBox="200 150 522 772" aria-hidden="true"><defs><linearGradient id="m" gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="190" y2="882"><stop stop-color="#a38cf3"/><stop offset="1" stop-color="#7c66e8"/></linearGradient></defs><g fill="url(#m)"><rect x="298.500" y="382" width="100" height="500" rx="50"/><rect x="523.500" y="382" width="100" height="500" rx="50"/><rect x="298.500" y="189.900" width="100" height="98.700" rx="31.800"/><rect x="523.500" y="189.900" width="100" height="98.700" rx="31.800"/></g></svg>`
