/** Says under the conversation how it goes on. Without a text the run is at work. */
export const StatusLine = ({ text }: { text?: string }) => (
  <p role="status" className="text-xs text-muted">
    {text ?? <span className="zq-activity-shimmer">Working…</span>}
  </p>
)
