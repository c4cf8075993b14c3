/**
 * Draws a button that doesn't submit a form around it.
 */
export function Tinted({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <button type="button" className="kivo-btn-tinted" onClick={onClick}>
      {label}
    </button>
  )
}
