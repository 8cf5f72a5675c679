/** Why nothing may seem to run. */
export const TasksUnknown = () => (
  <p role="status" className="zq-hint mt-2">
    Task status unavailable. Open a project to retry its activity.
  </p>
)
