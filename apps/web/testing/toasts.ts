import { expect } from 'vitest';
import { page } from 'vitest/browser';

/** A toast slides in: what is pressed before all stand still may be released beside its button. */
export async function pressOnToast(name: string): Promise<void> {
  const button = page.getByRole('button', { name, exact: true });
  await expect.element(button).toBeVisible();
  const toasts = () => [...document.querySelectorAll('[data-sonner-toast]')];
  const isStill = (toast: Element) =>
    toast.matches('[data-mounted=true]') && toast.getAnimations().length === 0;
  await expect.poll(() => toasts().every(isStill)).toBe(true);
  await button.click();
}
