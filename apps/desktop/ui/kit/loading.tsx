/** Fills the place of what is being read. */
export const Loading = () => (
  <div className="grid h-full place-items-center">
    <i role="status" aria-label="Loading" className="zq-spin zq-late size-5" />
  </div>
)
