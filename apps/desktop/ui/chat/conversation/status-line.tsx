/** Says under the conversation that the run is at work. */
export const StatusLine = () => (
  <p role="status" className="text-xs text-muted">
    <span className="zq-activity-shimmer">Working…</span>
  </p>
)
