import { Button, type ButtonProps } from '../../../ui/button.tsx';
import { Spinner } from '../../../ui/spinner.tsx';

/** Starts a long run, and says meanwhile what it is doing. */
export const RunButton = ({ step, disabled, children, ...props }: ButtonProps & { step: string | null }) => (
  <Button
    className="h-auto min-h-9 w-full whitespace-normal break-keep py-1.5"
    disabled={disabled || step !== null}
    {...props}
  >
    {step !== null && <Spinner />}
    {step ?? children}
  </Button>
);
