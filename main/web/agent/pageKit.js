// biome-ignore-all lint/performance/useDomNodeTextContent: what a page hides is not read
// How a browsing run looks at a page. It runs in a world of its own: the site shares its elements, but can't replace the functions used
// here. What a site can still do is name a field after a property of its form, so forms are asked through the prototypes alone.
globalThis.ombrixKit ??= (() => {
  // Numbers in a list run from 0 to 119. A visible control that comes later in the document gets
  // none, so find, focus and choose can't reach it.
  const MOST_ELEMENTS = 120
  const INTERACTIVE =
    'a[href], button, input, select, textarea, [role=button], [role=link], [role=tab], [role=menuitem], [role=checkbox], [role=radio], [role=combobox], [contenteditable=""], [contenteditable=true], [onclick]'
  const CONSENT =
    /cookie|consent|gdpr|ccpa|privacy preference|tracking|personali[sz]ed ads|legitimate interest|we value your privacy|your privacy choices/i
  // In square CSS pixels: a bar of 400 by 100 just counts, one of 390 by 100 does not.
  const LEAST_BANNER = 40_000
  const MOST_BANNERS = 6

  // Called through the prototype because a form with a field named getAttribute would hand back
  // that field instead of the method. A missing attribute gives an empty string, so callers can
  // test and join without a null check.
  const attribute = (element, name) => Element.prototype.getAttribute.call(element, name) ?? ''
  // Taken as a bare getter for the same reason, and used with call. It gives null above the root
  // element, which ends the loops that climb with it.
  const parentOf = Object.getOwnPropertyDescriptor(Node.prototype, 'parentElement').get
  const oneLine = (text, most) =>
    String(text ?? '')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, most)
  const isIn = (tags, element) => tags.includes(element.localName)

  /** The elements of the last list, by their number. A mark in the page could be moved to another element between look and click. */
  let seen = []

  // A control inside a parent with display none says nothing of it in its own style, but its box
  // is empty and the size drops it. One that is scrolled out of the window stays in, since find
  // brings it into view.
  function isVisible(element) {
    const { width, height } = element.getBoundingClientRect()
    const { display, visibility, opacity } = getComputedStyle(element)
    return width >= 2 && height >= 2 && display !== 'none' && visibility !== 'hidden' && opacity !== '0'
  }

  // The autocomplete hint is asked first, and "billing cc-number" is enough. Otherwise name, id
  // and placeholder are searched together: "cardNumber" and "card_number" match, while
  // "discard_no" does not, because card must begin a word.
  function isPayment(field) {
    if (/(?:^|\s)cc-/.test(attribute(field, 'autocomplete').toLowerCase())) return true
    const named = [attribute(field, 'name'), attribute(field, 'id'), attribute(field, 'placeholder')].join(' ')
    return /(?:^|[-_ ])(?:cc|card)[-_ ]?(?:number|num|no|name)|cvc|cvv|expir|security[-_ ]?code/i.test(named)
  }

  const isButton = (element) =>
    isIn(['button'], element) || (isIn(['input'], element) && /^(submit|button|reset|image)$/.test(element.type))
  // A button element submits unless its type says otherwise: the type property reads "submit" when
  // the attribute is missing. Without a form nothing counts as a submit.
  const isSubmit = (element, form) =>
    !!form &&
    ((isIn(['input'], element) && /^(submit|image)$/.test(element.type)) ||
      (isIn(['button'], element) && element.type !== 'button' && element.type !== 'reset'))

  // The form property also finds a form that is tied to the field by id from elsewhere in the
  // page. The instanceof test matters when the element is itself a form, where a field named
  // "form" would answer instead. Links and plain boxes have no such property, so their ancestors
  // are climbed.
  function formOf(element) {
    if (element.form instanceof HTMLFormElement) return element.form
    for (let one = element; one; one = parentOf.call(one)) if (one instanceof HTMLFormElement) return one
    return null
  }
  /** Fields may belong to a form that they do not stand in. */
  const fieldsOf = (form) =>
    form ? [...document.querySelectorAll('input, select, textarea, button')].filter((field) => formOf(field) === form) : []

  // Stops short of the body: a class there that mentions a captcha would otherwise mark every
  // control of the page.
  function isInCaptcha(element) {
    for (let one = element; one && one !== document.body; one = parentOf.call(one)) {
      if (/captcha|turnstile/i.test(`${attribute(one, 'class')} ${attribute(one, 'id')}`)) return true
    }
    return false
  }

  /** A label may stand around its field, with all that can be chosen there. */
  function labelText(label, element) {
    // A label around a select would bring all its options along; walking the text nodes outside
    // the field leaves "Country" rather than "Country France Germany". With no label the result is
    // undefined, which the callers pass over.
    if (!label?.contains(element)) return label?.innerText
    const texts = document.createTreeWalker(label, NodeFilter.SHOW_TEXT)
    const words = []
    while (texts.nextNode()) if (!element.contains(texts.currentNode)) words.push(texts.currentNode.data)
    return words.join(' ')
  }

  function labelOf(element) {
    const own = isButton(element) && isIn(['input'], element) ? element.value : element.innerText || element.textContent
    // The first name that isn't blank wins, so the order is the rule: a submit input with the
    // value "Send" and an aria-label "Send order" is called "Send order". The content of a select
    // or textarea is left out, being its options or what was written there, not a name.
    const names = [
      attribute(element, 'aria-label'),
      attribute(element, 'placeholder'),
      labelText(element.labels?.[0], element),
      isIn(['select', 'textarea'], element) ? '' : own,
      attribute(element, 'title'),
      attribute(element, 'alt'),
      attribute(element, 'name'),
    ]
    return oneLine(
      names.find((name) => String(name ?? '').trim()),
      80,
    )
  }

  /** Everything that a press on it is called: what is read aloud may say something else than what is seen. */
  function namesOf(element) {
    const own = isIn(['input', 'select', 'textarea'], element) ? '' : element.innerText || element.textContent
    // The element itself and at most five marked descendants, so that an icon button is known by
    // the alt text of its image and a large card doesn't bring in everything it holds.
    const marked = [element, ...Element.prototype.querySelectorAll.call(element, '[alt], [aria-label], [title]')].slice(0, 6)
    const marks = marked.flatMap((one) => ['aria-label', 'title', 'alt'].map((name) => attribute(one, name)))
    const names = []
    for (const name of [
      own,
      isButton(element) ? element.value : '',
      ...[...(element.labels ?? [])].map((label) => labelText(label, element)),
      ...marks,
    ]) {
      const text = oneLine(name, 80)
      // A text already contained in an earlier name adds nothing: "Buy now" followed by "buy"
      // stays "Buy now", but "Buy" followed by "Buy now" gives both. The finished string is
      // compared as a whole just before a press, so changing the order or the separator changes
      // nothing only if both sides are made here.
      if (text && !names.some((known) => known.toLowerCase().includes(text.toLowerCase()))) names.push(text)
    }
    return names.join(' · ').slice(0, 240)
  }

  // What is typed in a password field is never put in the value; only the flag tells of it. An
  // element outside any form has no fields, so its submitLabel is empty and its form flags are
  // false.
  function describe(element) {
    const form = formOf(element)
    const fields = fieldsOf(form)
    const { x, y, width: w, height: h } = element.getBoundingClientRect()
    const isPassword = element.type === 'password'
    // The fields come in document order, so this is the first submit button of the form, which is
    // the one a browser takes for Enter.
    const submit = fields.find((field) => isSubmit(field, form))
    return {
      idx: seen.indexOf(element),
      tag: element.localName,
      type: String(element.type ?? '').toLowerCase(),
      role: attribute(element, 'role'),
      label: labelOf(element),
      names: namesOf(element),
      value: isPassword || isIn(['button'], element) ? '' : String(element.value ?? '').slice(0, 120),
      href: isIn(['a'], element) ? String(element.href) : '',
      bounds: { x, y, w, h },
      disabled: element.disabled === true,
      editable: isIn(['input', 'textarea'], element) || element.isContentEditable === true,
      isPassword,
      isPayment: isPayment(element),
      isFileInput: element.type === 'file',
      isSubmit: isSubmit(element, form),
      inCaptcha: isInCaptcha(element),
      formHasPassword: fields.some((field) => field.type === 'password'),
      formHasPayment: fields.some((field) => !isButton(field) && isPayment(field)),
      // What Enter would press, and whether somebody's own words go with it.
      submitLabel: submit ? labelOf(submit) : '',
      sendsWords: fields.some((field) => isIn(['textarea'], field) && field.value.trim() !== ''),
      options: isIn(['select'], element) ? [...element.options].slice(0, 20).map((option) => option.value) : [],
    }
  }

  // A point often hits an icon or a span inside a button. Climbing to the nearest control makes
  // the checks judge the button; with no control around it, the element speaks for itself.
  function interactiveAround(element) {
    for (let one = element; one; one = parentOf.call(one)) if (one.matches?.(INTERACTIVE)) return one
    return element
  }

  /** A place at which a press reaches the element; null when something else lies over all of it. */
  function pointOn(element) {
    // The middle of the whole box may be empty when a link wraps over two lines, so the middle of
    // each line's own box is tried next.
    const boxes = [element.getBoundingClientRect(), ...element.getClientRects()]
    for (const { x, y, width, height } of boxes) {
      const point = { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
      const hit = document.elementFromPoint(point.x, point.y)
      // A label counts as the element because pressing it reaches its field, as with a checkbox
      // that is covered by its styled label.
      if (hit && (hit === element || element.contains(hit) || [...(element.labels ?? [])].some((label) => label.contains(hit))))
        return point
    }
    return null
  }

  /** A page that nobody sees draws no frames. */
  const nextFrame = () =>
    new Promise((done) => {
      // Whichever fires first settles the promise, and the later call has no effect.
      requestAnimationFrame(done)
      setTimeout(done, 100)
    })
  // A number holds only until the next snapshot. If the site has replaced the node since, the
  // answer is null, never whatever now stands in its place.
  const elementAt = (index) => (seen[index]?.isConnected ? seen[index] : null)

  function read() {
    const text = (document.body?.innerText ?? '').replace(/\n{3,}/g, '\n\n')
    const { scrollHeight } = document.documentElement
    // The share of the page scrolled past picks the part of the text: with 10,000 characters and
    // half the way scrolled, start is 3750, half of the 7500 that can be skipped. The inner
    // maximum of 1 keeps a page too short to scroll from dividing by zero.
    const part = Math.min(1, Math.max(0, scrollY / Math.max(1, scrollHeight - innerHeight)))
    const start = Math.round(part * Math.max(0, text.length - 2500))
    return { text: text.slice(start, start + 2500), start, total: text.length }
  }

  function hideBanners() {
    const hidden = []
    const main = document.querySelector('main, article, [role=main]')
    for (const element of document.querySelectorAll('div, section, aside, dialog, form, [role=dialog], [role=alertdialog]')) {
      if (hidden.length >= MOST_BANNERS) break
      const { position, display, visibility } = getComputedStyle(element)
      if (!/^(fixed|sticky)$/.test(position) || display === 'none' || visibility === 'hidden') continue
      const { width, height } = Element.prototype.getBoundingClientRect.call(element)
      // Also keeps nested banners from counting twice: a parent comes before its children, and
      // once it is hidden their boxes are empty.
      if (width * height < LEAST_BANNER) continue
      const text = String(element.innerText ?? '')
      // Something fixed that holds the main content is the page itself, even if it speaks of
      // cookies, and hiding it would leave nothing to read.
      if (!CONSENT.test(text.slice(0, 1200)) || (main && Node.prototype.contains.call(element, main))) continue
      element.style.setProperty('display', 'none', 'important')
      hidden.push(oneLine(text, 80) || element.localName)
    }
    // Runs even when no banner was hidden. A page may be locked by hidden overflow or by a fixed
    // position, on the root or on the body, so both are looked at for both.
    let unfroze = false
    for (const element of [document.documentElement, document.body]) {
      if (!element) continue
      const { overflow, overflowY, position } = getComputedStyle(element)
      if (overflow !== 'hidden' && overflowY !== 'hidden' && position !== 'fixed') continue
      for (const name of ['overflow', 'overflow-y']) element.style.setProperty(name, 'auto', 'important')
      if (position === 'fixed') element.style.setProperty('position', 'static', 'important')
      unfroze = true
    }
    return { hidden, unfroze }
  }

  function collect(what, most) {
    const items = new Map()
    const add = (given, rest) => {
      // Relative addresses are resolved against the base of the page. One that can't be parsed
      // becomes an empty object and drops out, as do mailto and script links.
      const { href, protocol } = URL.parse(given, document.baseURI) ?? {}
      if (href && (/^https?:$/.test(protocol) || (what === 'images' && /^data:image\//i.test(href))) && !items.has(href)) {
        items.set(href, { url: href, ...rest })
      }
    }
    if (what === 'links') {
      for (const link of document.querySelectorAll('a[href]')) {
        const address = attribute(link, 'href').trim()
        if (address && !address.startsWith('#')) add(address, { text: oneLine(link.innerText, 160) })
      }
    } else {
      for (const image of document.querySelectorAll('img')) {
        const [w, h] = [image.naturalWidth || image.width || 0, image.naturalHeight || image.height || 0]
        // Only an image known to be small is left out: 60 by 40 goes, 300 by 20 stays, and one
        // whose size is still 0 stays too.
        if (w && h && Math.max(w, h) < 64) continue
        add(attribute(image, 'src') || image.currentSrc, { text: oneLine(image.alt, 160), w, h })
      }
    }
    // The total is counted before the cut: 75 different links with a limit of 60 give 60 items and
    // a total of 75.
    return { items: [...items.values()].slice(0, most), total: items.size }
  }

  /** A ring that nobody can press, around a box of the page. */
  function ring({ x, y, w, h }, colour, round) {
    const mark = document.createElement('div')
    // Since pointer-events is none, elementFromPoint looks through the ring, and it can't cover
    // the element it marks. With its 2px border it stands 4px outside the box: x 100 and w 50 give
    // a ring from 96 to 154.
    mark.style.cssText = `all: initial; position: fixed; left: ${x - 4}px; top: ${y - 4}px; width: ${w + 4}px; height: ${h + 4}px; border: 2px solid ${colour}; border-radius: ${round ? '50%' : '8px'}; pointer-events: none; z-index: 2147483647`
    document.documentElement.append(mark)
    return mark
  }
  // The one ring that stays until outline is called again; those of flash remove themselves.
  let outlined = null

  return {
    describe: (element) => describe(interactiveAround(element)),
    snapshot() {
      // The list must be replaced before anything is described, because describe looks up each idx
      // in it.
      seen = [...document.querySelectorAll(INTERACTIVE)].filter(isVisible).slice(0, MOST_ELEMENTS)
      const captchaPresent = /captcha|turnstile/i.test((document.body?.innerHTML ?? '').slice(0, 200_000))
      return { url: location.href, captchaPresent, elements: seen.map(describe) }
    },
    async find(index) {
      const element = elementAt(index)
      if (!element) return null
      // Bounds and point are measured in the window, so scrolling comes first, without animation,
      // and two frames are waited for before either is taken.
      element.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
      await nextFrame()
      await nextFrame()
      return { ...describe(element), point: pointOn(element) }
    },
    /** Ready to be typed into: with the keyboard and, to replace what it holds, all of that chosen. */
    focus(index, replace) {
      const element = elementAt(index)
      if (!element) return false
      element.focus()
      if (!replace) return true
      // Inputs and textareas select their own text; an editable box has no such method, so its
      // contents are selected through the document. What is typed next then replaces it.
      if (element.select) element.select()
      else getSelection()?.selectAllChildren(element)
      return true
    },
    choose(index, wanted) {
      const element = elementAt(index)
      const option = [...(element?.options ?? [])].find(({ value, label }) => value === wanted || label === wanted)
      if (!option) return false
      option.selected = true
      // Setting selected from a script fires no events, so a site that listens for them would not
      // notice the choice.
      for (const name of ['input', 'change']) element.dispatchEvent(new Event(name, { bubbles: true }))
      return true
    },
    scroll: (by) => scrollBy({ top: by, behavior: 'instant' }),
    outline(index, colour) {
      outlined?.remove()
      const element = index === null ? null : elementAt(index)
      outlined = element && ring(describe(element).bounds, colour, false)
    },
    flash(box, colour, round) {
      const mark = ring(box, colour, round)
      mark.animate(
        [
          { scale: round ? 0.7 : 1, opacity: 1 },
          { scale: round ? 1.4 : 1.04, opacity: 0 },
        ],
        { duration: 600 },
      )
      // Just after the 600 ms of the animation, whose end state doesn't last: a ring left standing
      // would become visible again.
      setTimeout(() => mark.remove(), 620)
    },
    links: () => [...document.links].slice(0, 5000).map(({ href }) => String(href)),
    // The fragment is cut from the links alone, so the address must come without one.
    linksTo: (address) =>
      [...document.links]
        .filter(({ href }) => String(href).replace(/#.*/s, '') === address)
        .slice(0, 20)
        .map(describe),
    // While the keyboard is inside a frame, the outer document names the frame element itself as
    // active.
    isFrameFocused: () => /^i?frame$/.test(document.activeElement?.localName ?? ''),
    read,
    hideBanners,
    collect,
  }
})()
