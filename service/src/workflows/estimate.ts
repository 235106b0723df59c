/*
 * Adds up what the nodes of a workflow would cost and sets the sum against the account's balance.
 * A node that no offered model fits is listed as missing and adds nothing, so the sum then covers
 * the rest.
 */
import type { Account } from '../accounts/accounts.ts';
import type { Workflow, WorkflowEstimate } from '../base/records.ts';
import { balanceOf, isExempt } from '../credits/ledger.ts';
import { offeredModels, priceOfJob } from '../generate/catalog.ts';
import { checkControls } from '../generate/controls.ts';
import type { Database } from '../store/database.ts';

export function estimateWorkflow(db: Database, me: Account, { graph }: Workflow): WorkflowEstimate {
  const models = offeredModels();
  const missing: string[] = [];
  let credits = 0;
  let exact = true;
  // A node with a source, such as the poster's text, brings its own value and needs no model.
  for (const node of graph.nodes.filter(({ source }) => !source)) {
    // Without a named model, the first one offered for the node's type sets the price.
    const model = models.find(
      ({ id, modality }) => modality === node.type && (!node.model || id === node.model),
    );
    if (!model) {
      missing.push(node.id);
      continue;
    }
    const params = checkControls(model, { count: node.params?.count, duration: node.params?.duration });
    credits += priceOfJob(db, model, { ...params, prompt: node.prompt }).credits;
    // Its prompt may hold what other nodes have yet to write.
    if (model.pricedByLetters) exact = false;
  }
  const balance = balanceOf(db, me.id);
  // An exempt role has enough whatever its balance.
  const exempt = isExempt(me.role);
  return {
    missing,
    enough: exempt || balance >= credits,
    credits,
    max_credits: credits,
    balance,
    exact,
    exempt,
  };
}
