/** The mark and the name at the top left. The page's document holds the drawing, and shows it before any code runs. */
export function Brand() {
  return (
    <div className="zv-brand">
      <svg width="20" height="20" aria-hidden="true">
        <use href="#brand-mark" />
      </svg>
      OmbrixDesk
    </div>
  )
}
