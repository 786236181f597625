// Runs in the engine before a macro: makes the sheet as the script knows it, and the local forms of figures, days and order that the
// engine lacks. The cells stay in here until the script has ended, since a call out for each of them would be slow.
;(content, tell, lettersOf, localForm) => {
  const { columns, rows } = JSON.parse(content)
  const { stringify } = JSON
  const textOf = (value) => (value === undefined || value === null ? '' : String(value))
  const wordOf = (value) => (typeof value === 'object' ? stringify(value) : String(value))

  // Once all rows are as wide as the columns, only new columns can leave one short: looking at all for each new row takes seconds.
  let isEven = false
  const grow = (r, c) => {
    while (columns.length <= c) {
      columns.push(lettersOf(columns.length))
      isEven = false
    }
    if (!isEven) for (const row of rows) while (row.length < columns.length) row.push('')
    isEven = true
    while (rows.length <= r) rows.push(new Array(columns.length).fill(''))
  }
  const valueAt = (r, c) => rows[r]?.[c] ?? ''
  const put = (r, c, value) => {
    const row = Math.trunc(r)
    const column = Math.trunc(c)
    if (!(row >= 0 && column >= 0)) return
    if (!(rows[row]?.length > column && columns.length > column)) grow(row, column)
    rows[row][column] = textOf(value)
  }
  const span = (from, to) => Array.from({ length: Math.max(0, to - from + 1) }, (_, k) => from + k)

  const local = (kind, value, locales, options) => localForm(stringify([kind, String(value), locales ?? 'en-GB', options ?? {}]))
  Number.prototype.toLocaleString = function (locales, options) {
    return local('number', this, locales, options)
  }
  for (const form of ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString'])
    Date.prototype[form] = function (locales, options) {
      return local(form, this.getTime(), locales, options)
    }
  String.prototype.localeCompare = function (other, locales, options) {
    return Number(local('order', this, locales, { ...options, other: String(other) }))
  }

  const sheet = {
    rowCount: () => rows.length,
    colCount: () => columns.length,
    getValue: valueAt,
    setValue: put,
    getColumn: (c) => rows.map((row) => row[c] ?? ''),
    getRange: (r0, c0, r1, c1) => span(r0, r1).map((r) => span(c0, c1).map((c) => valueAt(r, c))),
    setRange(r0, c0, matrix) {
      for (let r = 0; r < matrix.length; r++) {
        const values = matrix[r] ?? []
        for (let c = 0; c < values.length; c++) put(r0 + r, c0 + c, values[c])
      }
    },
    addRow(values) {
      rows.push(columns.map((_, c) => textOf(values?.[c])))
    },
    addColumn(name) {
      columns.push(textOf(name) || lettersOf(columns.length))
      for (const row of rows) while (row.length < columns.length) row.push('')
    },
    columnName: (c) => columns[c] ?? '',
    setColumnName(c, name) {
      if (c in columns) columns[c] = textOf(name)
    },
    clear() {
      for (const row of rows) row.fill('')
    },
    log: (...values) => tell(values.map(wordOf).join(' ')),
  }
  return { sheet, result: () => stringify({ columns, rows }) }
}
