export const NotFoundPage = () => (
  <main className="flex min-h-dvh items-center justify-center gap-4 p-6">
    <h1 className="border-r pr-4 font-semibold text-2xl">404</h1>
    <p className="text-sm">This page could not be found.</p>
  </main>
);
